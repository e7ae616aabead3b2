#pragma once

#include <QBuffer>
#include <QImage>

/// A DXF file with a line on each of two layers. The second layer has a comma in its name, and a text.
inline const QByteArray twoLayers = "0\nSECTION\n2\nENTITIES\n"
                                    "0\nLINE\n8\n0\n10\n1000\n20\n2000\n30\n5\n11\n1010\n21\n2000\n31\n6\n"
                                    "0\nLINE\n8\nWalls, old\n10\n1000\n20\n2010\n11\n1010\n21\n2010\n"
                                    "0\nTEXT\n10\n1005\n20\n2012\n1\nShed\n0\nENDSEC\n0\nEOF\n";

/// A picture of 100 by 50 pixels: red in its top left quarter, else blue.
inline QByteArray sampleJpeg()
{
    QImage picture(100, 50, QImage::Format_RGB32);
    for (int y = 0; y < picture.height(); ++y)
        for (int x = 0; x < picture.width(); ++x)
            picture.setPixelColor(x, y, x < 50 && y < 25 ? Qt::red : Qt::blue);
    QBuffer file;
    picture.save(&file, "JPEG", 100);
    return file.data();
}
