#include "core/render/sampling/unfinished_picture.h"

#include <stdio.h>

#include <string>

#include "core/matter/render/framestate.h"
#include "core/matter/render/rencontrol.h"
#include "core/picture/picture.h"
#include "core/render/sampling/frame_buffer.h"
#include "core/render/sampling/picture_writer.h"

namespace
{

class OldPicture
{
  public:
    explicit OldPicture(const std::string &path)
    {
        VN_pictDisplayError(0);
        char comment[81];
        float version;
        isThere = VN_pictureOpenFile(path.c_str(), &file, &picture, &version, comment, &packets);
        VN_pictDisplayError(1);
    }
    ~OldPicture()
    {
        if (isThere)
            VN_pictureClose(file, packets);
    }
    OldPicture(const OldPicture &) = delete;
    OldPicture &operator=(const OldPicture &) = delete;

    bool fits() const
    {
        const vn_PictureArea area = vn_renderedArea();
        return isThere && picture.width == area.width && picture.height == area.height;
    }

    // Copies its lines into the new file and onto the screen. Returns the first line that is missing, counted from the
    // top down
    int copyLines()
    {
        const VN_FrameState &frame = VN_database;
        picture.red = frame.outR;
        picture.green = frame.outG;
        picture.blue = frame.outB;
        picture.alpha = frame.outA;
        int line = vn_renderedArea().high(), low = vn_renderedArea().low;
        for (; line >= low && VN_scanlineRead(file, packets, &picture); --line) {
            VN_rleWrite(line, picture.width, frame.outR, frame.outG, frame.outB, frame.outA);
            if (VN_ren.dispfb)
                VN_fbWrite(line - low);
        }
        return line;
    }

    VN_Picture picture = {};

  private:
    FILE *file = nullptr;
    chanals *packets = nullptr;
    bool isThere;
};

// Renames the old picture while its lines are copied. Rendering them took long, so the old name is restored unless all
// lines were copied, for example if the disk is full.
class PutAside
{
  public:
    PutAside(const std::string &path, const std::string &aside) : path(path), aside(aside)
    {
        isAside = rename(path.c_str(), aside.c_str()) == 0;
    }
    ~PutAside()
    {
        if (isAside)
            rename(aside.c_str(), path.c_str());
    }
    PutAside(const PutAside &) = delete;
    PutAside &operator=(const PutAside &) = delete;

    bool hasSucceeded() const { return isAside; }
    void remove()
    {
        ::remove(aside.c_str());
        isAside = false;
    }

  private:
    const std::string &path, &aside;
    bool isAside;
};

} // namespace

vn_Unfinished vn_resumePicture()
{
    const std::string path = vn_framePath("pic"), aside = vn_framePath("unfinish");
    {
        const OldPicture old(path);
        if (!old.fits())
            return vn_Unfinished::NOTHING;
        if (old.picture.renderMark == VN_PICTURE_COMPLETE)
            return vn_Unfinished::DONE;
    }

    // Depths and tags of the existing lines are lost, so the frame must be rendered again.
    if (VN_ren.zinfo || VN_ren.dotabs)
        return vn_Unfinished::NOTHING;
    PutAside kept(path, aside);
    if (!kept.hasSucceeded())
        return vn_Unfinished::NOTHING;

    vn_rleInit(VN_RENDER_ANYWAY);
    OldPicture old(aside);
    const int line = old.copyLines();
    kept.remove();
    VN_ren.resume = 1;
    VN_ren.resmline = line < vn_renderedArea().low ? -1 : line;
    return vn_Unfinished::GOING_ON;
}
