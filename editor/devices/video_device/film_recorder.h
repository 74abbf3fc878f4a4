#pragma once

#include <span>
#include <stdint.h>
#include <string>
#include <vector>

#include "platform/irix/scsi.h"

// The film recorder. It shows a picture on a small screen in front of its camera, one colour after the other. The
// centre of this screen is the origin of its raster, with y upwards. Functions return false if the recorder refuses.
class FilmRecorder
{
  public:
    // Tables with which the recorder corrects colours for the film. The numbers are those of the recorder
    enum Table { TABLE_DEFAULT = 0, TABLE_LINEAR = 1, TABLE_EK100 = 64, TABLE_EK100_PLUS = 65 };
    static constexpr size_t tableSize = 1536; // bytes of a user's own table

    struct Area {
        int left, top, width, height;
    };

    // Returns false with the reason on the status line
    bool open(const char *path);

    bool selectTable(int table);
    bool sendTable(std::span<const uint8_t> table);
    bool sendCalibration(std::span<const int> sets); // numbers of stored sets for red, green, blue and clear
    bool calibrate();
    bool moveFilm(int frames); // below 0: back

    bool beginPicture(int raster, const Area &area);

    // bytes: rows from the top down, after a first byte that is 0. The last colour exposes the film
    bool sendColour(std::span<const uint8_t> bytes, bool isLast);

    std::string settings(); // settings as lines of text; "": no answer

  private:
    bool setUp(const std::vector<uint8_t> &block);
    bool write(std::span<const uint8_t> data, bool moreFollows);
    bool ask(uint8_t page, std::span<uint8_t> answer);

    irix::ScsiDevice device;
};
