#pragma once

#include <span>
#include <stdint.h>
#include <string>
#include <vector>

#include "platform/irix/scsi.h"

// The film recorder: on a small screen before its camera it shows a picture, one colour after the other. Its raster counts
// from the middle of that screen, upwards. Functions answer false when it refuses.
class FilmRecorder
{
  public:
    // How it corrects the colours for the film; the numbers are its own
    enum Table { TABLE_DEFAULT = 0, TABLE_LINEAR = 1, TABLE_EK100 = 64, TABLE_EK100_PLUS = 65 };
    static constexpr size_t tableSize = 1536; // bytes of a table of the user's

    struct Area {
        int left, top, width, height;
    };

    // False: with the reason on the status line
    bool open(const char *path);

    bool selectTable(int table);
    bool sendTable(std::span<const uint8_t> table);
    bool sendCalibration(std::span<const int> sets); // red, green, blue, clear: numbers of sets that it keeps
    bool calibrate();
    bool moveFilm(int frames); // below 0: back

    bool beginPicture(int raster, const Area &area);

    // Bytes from the top row down, behind a first one that is 0. The last colour exposes the film
    bool sendColour(std::span<const uint8_t> bytes, bool isLast);

    std::string settings(); // what it says of itself, in lines; "" when it doesn't

  private:
    bool setUp(const std::vector<uint8_t> &block);
    bool write(std::span<const uint8_t> data, bool moreFollows);
    bool ask(uint8_t page, std::span<uint8_t> answer);

    irix::ScsiDevice device;
};
