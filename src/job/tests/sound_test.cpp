#include "job/points/pointfiles.h"
#include "job/points/sound.h"

#include <gtest/gtest.h>

namespace {

struct VoiceNote : testing::Test, AudioDevices {
    std::unique_ptr<Stream> record(const SoundFormat &, std::function<void(const QByteArray &)> take) override
    {
        speak = take;
        return hasMicrophone ? std::make_unique<Stream>() : nullptr;
    }
    std::unique_ptr<Stream> play(const SoundFormat &format, QIODevice &samples, std::function<void()>) override
    {
        heard = format.samplesPerSecond == 11025 && format.bitsPerSample == 8 ? samples.readAll() : QByteArray();
        return std::make_unique<Stream>();
    }
    void say(CSound &sound, const QByteArray &samples)
    {
        ASSERT_FALSE(sound.Record());
        speak(samples.left(100));
        speak(samples.mid(100));
        EXPECT_FALSE(sound.StopPlayback());
    }
    QStringList filesThere() const { return QDir(folder.path()).entryList(QDir::Files | QDir::Hidden); }

    QTemporaryDir folder;
    PointFiles files{folder.path() + '/'};
    bool hasMicrophone = true;
    std::function<void(const QByteArray &)> speak;
    QByteArray heard;
};

TEST_F(VoiceNote, IsAWaveFileThatOutlivesAFailedRecording)
{
    const QByteArray samples(33075, 'x');
    CSound sound(files.voiceNote("7"), *this);
    say(sound, samples);
    QFile file(folder.filePath("Voice_7.wav"));
    ASSERT_TRUE(file.open(QIODevice::ReadOnly));
    // `soxi` reads this as three seconds of 8-bit unsigned mono at 11025 Hz.
    EXPECT_EQ(file.read(44).toHex(),
        "5249464657810000"
        "57415645666d7420"
        "1000000001000100"
        "112b0000112b0000"
        "0100080064617461"
        "33810000");

    ASSERT_FALSE(sound.Record());
    EXPECT_TRUE(sound.StopPlayback()) << "nothing was said";
    hasMicrophone = false;
    EXPECT_TRUE(sound.Record());
    EXPECT_FALSE(sound.Play());
    EXPECT_EQ(heard, samples);
    EXPECT_EQ(filesThere(), QStringList{"Voice_7.wav"});
}

TEST_F(VoiceNote, StaysInTheProjectAndPlaysNoOtherFile)
{
    EXPECT_TRUE(CSound(files.voiceNote("..\\x"), *this).Record());
    QFile other(files.voiceNote("8"));
    ASSERT_TRUE(other.open(QIODevice::WriteOnly));
    other.write("RIFF");
    other.close();
    EXPECT_TRUE(CSound(other.fileName(), *this).Play());
}

TEST_F(VoiceNote, AndPhotoGoWithTheirPointButNoMapPicture)
{
    for (const char *name : {"Gate.jpg", "Voice_Gate.wav", "Plan.jpg", "plan.JGW", "Voice_Plan.wav"})
        ASSERT_TRUE(QFile(folder.filePath(name)).open(QIODevice::WriteOnly));
    EXPECT_FALSE(files.rename("Plan", "Gable"));
    files.remove("Gate");
    files.remove("Gable");
    EXPECT_EQ(filesThere(), QStringList({"plan.JGW", "Plan.jpg"}));

    for (const char *name : {"Post.jpg", "Voice_Post.wav"})
        ASSERT_TRUE(QFile(folder.filePath(name)).open(QIODevice::WriteOnly));
    EXPECT_TRUE(files.rename("Post", "Plan")) << "the photo has no place there";
    EXPECT_TRUE(QFile::exists(folder.filePath("Post.jpg")));
    EXPECT_TRUE(QFile::exists(folder.filePath("Voice_Plan.wav"))) << "another point named Post would get the note";
}

// Land registers number points like 130/12, whose photo must not be taken for that of point 130.
TEST_F(VoiceNote, AndPhotoOfANameWithASlashStayInTheFolder)
{
    EXPECT_EQ(files.photo("130/12"), folder.filePath("130,12.jpg"));
    EXPECT_EQ(files.voiceNote("../x"), folder.filePath("Voice_..,x.wav"));
    EXPECT_EQ(files.photo("a,b/c"), QString()) << "of an earlier program";
    say(*std::make_unique<CSound>(files.voiceNote("130/12"), *this), "by the gate");
    EXPECT_FALSE(files.rename("130/12", "130/13"));
    EXPECT_EQ(filesThere(), QStringList{"Voice_130,13.wav"});
    files.remove("130/13");
    EXPECT_TRUE(filesThere().isEmpty());
}

TEST_F(VoiceNote, OfANewPointWaitsForItsName)
{
    CSound sound(files.ofNewPoint().voiceNote("5"), *this);
    say(sound, "given up");
    files.dropNewVoiceNote();
    EXPECT_FALSE(files.assignNewVoiceNote("5"));
    say(sound, "stored under another name");
    EXPECT_FALSE(files.assignNewVoiceNote("6"));
    EXPECT_EQ(filesThere(), QStringList{"Voice_6.wav"});
}

} // namespace
