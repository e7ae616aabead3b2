#include "exchange/backgrounds/picturefile.h"

#include "foundation/freememory.h"
#include "foundation/text.h"
#include "text_exchange.h"

#include <QFileInfo>

#include <csetjmp>
#include <cstdio>
#include <jpeglib.h>
#include <span>
#include <tiffio.h>

namespace {

enum class Result { Read, Damaged, TooLarge, Cancelled };

constexpr int rowsBetweenUpdates = 128;
constexpr qint64 longestSide = 32767; // that QPainter can draw

/// Returns false if the picture is too large to draw or for the free memory. `scratch` is the number of further bytes
/// that reading needs.
bool allocate(QImage &picture, qint64 width, qint64 height, qint64 scratch)
{
    constexpr int bytesAPixel = 5; // three for the picture, the others for its reduced versions
    constexpr qint64 reserve = 10 << 20;
    if (width > longestSide || height > longestSide || freeMemory() < width * height * bytesAPixel + scratch + reserve)
        return false;
    picture = QImage(int(width), int(height), QImage::Format_RGB888);
    return !picture.isNull();
}

bool goesOn(const PercentCallback &progress, qint64 row, const QImage &picture)
{
    return !progress || progress(int(row * 100 / picture.height()));
}

/// On an error, libjpeg leaves by a long jump. It decodes all scans of a progressive picture before it returns the
/// first row, so the surveyor must be able to cancel during that time, too.
struct JpegDecoder {
    jpeg_decompress_struct info{};
    jpeg_error_mgr errors{};
    jpeg_progress_mgr monitor{};
    const PercentCallback *progress = nullptr;
    int watchCalls = 0;
    Result reason = Result::Damaged;
    std::jmp_buf escape;

    JpegDecoder()
    {
        info.err = jpeg_std_error(&errors);
        info.client_data = this;
        errors.error_exit
            = [](j_common_ptr common) { std::longjmp(static_cast<JpegDecoder *>(common->client_data)->escape, 1); };
        errors.output_message = [](j_common_ptr) {};
        monitor.progress_monitor
            = [](j_common_ptr common) { static_cast<JpegDecoder *>(common->client_data)->watchScans(); };
    }
    ~JpegDecoder() { jpeg_destroy_decompress(&info); }

    void watchScans()
    {
        // Cameras write about ten scans; each takes as long to decode as the whole picture.
        constexpr int maxScans = 500;
        constexpr int callsBetweenUpdates = 64;
        const bool isCancelled = ++watchCalls % callsBetweenUpdates == 0 && *progress && !(*progress)(0);
        if (!isCancelled && info.input_scan_number <= maxScans)
            return;
        reason = isCancelled ? Result::Cancelled : Result::Damaged;
        std::longjmp(escape, 1);
    }

    Result readRows(std::FILE *file, QImage &picture)
    {
        jpeg_create_decompress(&info);
        jpeg_stdio_src(&info, file);
        jpeg_read_header(&info, TRUE);
        info.out_color_space = JCS_RGB;
        const qint64 pixels = qint64(info.image_width) * info.image_height;
        const qint64 coefficients
            = jpeg_has_multiple_scans(&info) ? pixels * info.num_components * qint64(sizeof(JCOEF)) : 0;
        if (!allocate(picture, info.image_width, info.image_height, coefficients))
            return Result::TooLarge;
        errors.num_warnings = 0; // warnings about the header are harmless, later ones mean lost pixels
        info.progress = &monitor;
        jpeg_start_decompress(&info);
        info.progress = nullptr;
        while (info.output_scanline < info.output_height && errors.num_warnings == 0) {
            if (info.output_scanline % rowsBetweenUpdates == 0 && !goesOn(*progress, info.output_scanline, picture))
                return Result::Cancelled;
            JSAMPROW row = picture.scanLine(int(info.output_scanline));
            jpeg_read_scanlines(&info, &row, 1);
        }
        return errors.num_warnings == 0 ? Result::Read : Result::Damaged;
    }
};

Result readJpeg(const QString &path, QImage &picture, const PercentCallback &progress)
{
    const std::unique_ptr<std::FILE, int (*)(std::FILE *)> file(std::fopen(QFile::encodeName(path), "rb"), std::fclose);
    const auto decoder = std::make_unique<JpegDecoder>();
    if (!file)
        return Result::Damaged;
    decoder->progress = &progress;
    if (setjmp(decoder->escape))
        return decoder->reason;
    return decoder->readRows(file.get(), picture);
}

/// Returns whether the file gives its pixels an opacity. libtiff also takes the infrared of an aerial photograph for
/// one.
bool statesOpacity(TIFF *file)
{
    uint16_t count = 0;
    const uint16_t *kinds = nullptr;
    TIFFGetFieldDefaulted(file, TIFFTAG_EXTRASAMPLES, &count, &kinds);
    return count > 0 && kinds[0] != EXTRASAMPLE_UNSPECIFIED;
}

/// Copies a row; transparent pixels become white.
void copyRow(const uint32_t *from, uchar *to, uint32_t width, bool hasOpacity)
{
    for (const uint32_t pixel : std::span(from, width))
        for (const uint32_t part : {TIFFGetR(pixel), TIFFGetG(pixel), TIFFGetB(pixel)})
            *to++ = uchar(hasOpacity ? std::min(part + 255 - TIFFGetA(pixel), 255u) : part);
}

/// Returns the number of bytes that libtiff decodes at once, for a strip or a tile. Returns nullopt if this is far more
/// than the whole picture: a file of 2 MB can claim a tile of 2 GB.
std::optional<qint64> unpackedAtOnce(const TIFFRGBAImage &source)
{
    constexpr qint64 alwaysFine = 64 << 20;
    const auto bytes = qint64(TIFFIsTiled(source.tif) ? TIFFTileSize64(source.tif) : TIFFStripSize64(source.tif));
    const qint64 whole = qint64(source.width) * source.height * source.samplesperpixel * source.bitspersample / 8;
    return bytes >= 0 && bytes <= std::max(alwaysFine, 2 * whole) ? std::optional(bytes) : std::nullopt;
}

/// Reads the picture in bands that are as high as the file's strips or tiles, so that each of these is decoded once.
Result readBands(TIFFRGBAImage &source, QImage &picture, const PercentCallback &progress)
{
    uint32_t band = 0;
    TIFFGetFieldDefaulted(source.tif, TIFFIsTiled(source.tif) ? TIFFTAG_TILELENGTH : TIFFTAG_ROWSPERSTRIP, &band);
    band = std::min(std::max(band, 1u), source.height);
    constexpr int bandBytesAPixel = 8; // for the buffers here and in libtiff
    const std::optional<qint64> unpacked = unpackedAtOnce(source);
    if (!unpacked
        || !allocate(picture, source.width, source.height, qint64(source.width) * band * bandBytesAPixel + *unpacked))
        return Result::TooLarge;
    source.req_orientation = source.orientation; // keeps the rows in the order of the file, which world files refer to
    std::vector<uint32_t> pixels(std::size_t(source.width) * band);
    const bool hasOpacity = statesOpacity(source.tif);
    for (uint32_t top = 0; top < source.height; top += band) {
        if (top % rowsBetweenUpdates < band && !goesOn(progress, top, picture))
            return Result::Cancelled;
        const uint32_t rows = std::min(band, source.height - top);
        source.row_offset = int(top);
        if (!TIFFRGBAImageGet(&source, pixels.data(), source.width, rows))
            return Result::Damaged;
        for (uint32_t row = 0; row < rows; ++row)
            copyRow(
                &pixels[std::size_t(row) * source.width], picture.scanLine(int(top + row)), source.width, hasOpacity);
    }
    return Result::Read;
}

Result readTiff(const QString &path, QImage &picture, const PercentCallback &progress)
{
    TIFFSetErrorHandler(nullptr);
    TIFFSetWarningHandler(nullptr);
    // "m" switches memory mapping off: a mapped file would count as used memory, and pulling out its card would end the
    // program.
    const std::unique_ptr<TIFF, decltype(&TIFFClose)> file(TIFFOpen(QFile::encodeName(path), "rm"), TIFFClose);
    TIFFRGBAImage source{};
    char message[1024]; // the size that libtiff asks for
    if (!file || !TIFFRGBAImageBegin(&source, file.get(), 1, message))
        return Result::Damaged;
    const Result result = readBands(source, picture, progress);
    TIFFRGBAImageEnd(&source);
    return result;
}

} // namespace

ExchangeOutcome readPicture(const QString &path, QImage &picture, const PercentCallback &progress)
{
    QFile file(path);
    const bool isJpeg = file.open(QIODevice::ReadOnly) && file.read(2) == "\xFF\xD8";
    const Result result = isJpeg ? readJpeg(path, picture, progress) : readTiff(path, picture, progress);
    if (result == Result::Read)
        return {};
    picture = {};
    if (result == Result::Cancelled)
        return ExchangeOutcome::cancelled();
    const int cause = result == Result::TooLarge ? int(text::LayerTooLarge) : int(text::PictureNotRead);
    return ExchangeOutcome::failed(CLoadStr(cause).arg(QFileInfo(path).fileName()));
}
