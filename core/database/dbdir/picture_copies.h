#pragma once

#include <map>
#include <optional>
#include <set>
#include <string>
#include <utility>
#include <vector>

// The pictures in a text that lists one for each line; lines without a picture give an empty text. Returns nothing if
// none of the pictures exists: the text is no list then, since a scene from elsewhere may name any file as its list
std::vector<std::string> vn_listedPictures(const std::string &list);

// Copies the pictures of a scene into a folder, which may have pictures of other scenes with the same names. A picture
// whose name is taken gets a free name, and the scene's textures have to follow:
//
//     PictureCopies copies(folder);
//     copies.keep(shownFromThere);
//     for (picture ...)
//         copies.add(picture, copies.isNameTaken(picture) && mayReplace(picture));
//     ... the last question is answered, now for the files ...
//     if (copies.copy(picture))
//         texture->picName = copies.nameOf(picture);
//
// Pictures have the same names as in textures: paths without ".pic".
class PictureCopies
{
  public:
    explicit PictureCopies(std::string toFolder = "") : folder(std::move(toFolder)) {} // toFolder ends in "/"

    // The scene uses this picture in the folder itself, so no copy replaces it.
    void keep(const std::string &picture);

    // Whether the folder has another picture with this name that the scene doesn't use. isSequence: all frames are
    // copied, whichever of them is named
    bool isNameTaken(const std::string &picture, bool isSequence) const;

    // The files with the same name and their states. The user's answer is valid only for these
    std::string namesakes(const std::string &picture, bool isSequence) const;

    // Decides the name of a copy. replaces: it replaces the picture with the same name
    void add(const std::string &picture, bool isSequence, bool replaces);

    // False: a file couldn't be copied, and textures must go on using the original
    bool copy(const std::string &picture, bool isSequence, bool remote = false);

    // The name of the copy for textures, which may be that of another frame of the sequence; empty: there is no copy
    std::string nameOf(const std::string &picture, bool isSequence) const;

    // Copies a list of pictures, which a texture plays line by line, and the pictures in it. Returns the path of a list
    // that names the copies; empty: failed. stays: whether a picture's path can be found by all users, so that it needs
    // no copy. failed: is increased by the number of pictures that exist but couldn't be copied
    std::string copyList(const std::string &list, bool (*stays)(const std::string &path) = nullptr,
                         size_t *failed = nullptr);

  private:
    struct Copy {
        std::string stem;                                       // whole path without the frame's number
        std::vector<std::pair<std::string, std::string>> files; // from, to: paths on the disk
    };
    // Whether a copy would replace pictures or join their sequence: `withOther` if the scene doesn't use these
    // pictures, which can be replaced then, `withFixed` if they have to stay
    enum class Conflict { none, withOther, withFixed };

    Copy plannedCopy(const std::string &picture, bool isSequence, int number) const;
    Conflict conflictOf(const Copy &copy, bool isSequence) const;

    const std::set<std::string> &framesBefore() const;
    std::vector<std::string> framesBeside(const std::string &file) const;
    bool joinsOtherSequence(const std::string &file, const std::string &source) const;
    void noteShown(const std::string &file, const std::string &from);

    bool isInFolder(const std::string &path) const;
    std::string saveList(const std::string &list, const std::string &text) const;

    std::string folder;
    // By the names of the originals; those of whole sequences have a dot at the end
    std::map<std::string, Copy> copies;
    // Files in the folder that the scene will use, and the originals of their contents
    std::map<std::string, std::string> shown;
    // Sequences in the folder that the scene will use, and where their frames come from
    std::map<std::string, std::set<std::string>> sources;
    mutable std::optional<std::set<std::string>> before; // numbered files that were in the folder at first
};
