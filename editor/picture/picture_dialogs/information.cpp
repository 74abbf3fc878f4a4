// Shows the information in the header of a picture file

#include <stdio.h>

#include "core/dialog/dialog.h"
#include "core/picture/file_icon.h"
#include "core/picture/picture.h"
#include "dialogs/picture_information.h"
#include "editor/picture/picture_dialogs.h"
#include "editor/ui/dialog.h"
#include "platform/gl/gl.h"

// Fills one row per channel packet. If there are fewer packets than rows, the remaining rows are
// emptied; further packets aren't shown.
static void showChannels(__VN_Dialog *dialog, const chanals *packet)
{
    using enum dialogs::picture_information::Item;
    static constexpr const char *packings[] = {"uncompressed", "pure run-length", "mixed run-length"};
    static constexpr const char *kinds[] = {"unsigned integer", "signed integer", "float"};
    static constexpr const char *names[] = {"RED ", "GREEN ", "BLUE ", "ALPHA "};
    for (int item = FIRST_CHANNEL; item <= LAST_CHANNEL; ++item) {
        char text[100] = "";
        if (packet) {
            // The low four bits are the packing and the bits above them the kind: 0x12 gives
            // "mixed run-length" and "signed integer".
            const int packing = packet->type & 15, kind = packet->type >> 4;
            // Unknown values leave their column blank but keep its width. With 8 bits and all four
            // names the text has 18 + 17 + 9 + 21 = 65 characters, so it fits.
            int length =
                snprintf(text, sizeof text, "%-18s%-17s(%d bits) ", packing < 3 ? packings[packing] : "",
                         kind < 3 ? kinds[kind] : "", packet->bits);
            // The highest bit is red, and the next ones are green, blue and alpha: 0xE0 lists the
            // first three.
            for (int i = 0; i < 4; ++i)
                if (packet->mask & 0x80 >> i)
                    length += snprintf(text + length, sizeof text - size_t(length), "%s", names[i]);
            packet = packet->next;
        }
        VN_setItemTitle(dialog, item, text);
    }
}

void VN_dialPictureInfo(const char *path)
{
    using enum dialogs::picture_information::Item;
    FILE *file;
    VN_Picture picture;
    float version;
    char comment[81];
    chanals *packets;
    if (!VN_pictureOpenFile(path, &file, &picture, &version, comment, &packets))
        return;
    if (__VN_Dialog *dialog = VN_dialogOpen(DIALOG)) {
        // Formats one number for an item; text beyond 39 characters would be cut off.
        const auto show = [dialog](int item, const char *format, auto value) {
            char text[40];
            snprintf(text, sizeof text, format, value);
            VN_setItemTitle(dialog, item, text);
        };
        static constexpr const char *fields[] = {"NO FIELD", "ODD FIELD", "EVEN FIELD", "FULL FRAME"};
        VN_setItemTitle(dialog, ICON, VN_fileIconExists(file) >= 0 ? "YES" : "NO");
        VN_setItemTitle(dialog, NAME, path);
        VN_setItemTitle(dialog, COMMENT, comment);
        show(VERSION, "%5.3f", double(version));
        show(WIDTH, "%d", picture.width);
        show(HEIGHT, "%d", picture.height);
        // A value outside the table shows an empty text instead of reading past its end.
        VN_setItemTitle(dialog, FIELDS,
                        picture.fields >= 0 && picture.fields < 4 ? fields[picture.fields] : "");
        show(RATIO, "%-6.4f", double(picture.ratio));
        showChannels(dialog, packets);
        VN_dialogDraw(dialog);
        try {
            // Other items have no effect; the dialog stays until OK or until input ends.
            while (VN_dialogGetEvent(dialog) != OK) {
            }
        } catch (const gl::NoInput &) { // no further input can come
        }
        VN_dialogClose(dialog);
    }
    // Stands outside the condition, so the file is also closed if the dialog couldn't be opened.
    // It comes last because the icon check uses the file and showChannels() walks the packets.
    VN_pictureClose(file, packets);
}
