#pragma once

#include <map>
#include <optional>
#include <set>
#include <string>
#include <utility>
#include <vector>

// What a list names, line by line; empty where a line says nothing. A text that names no picture which is there is none, and
// gives nothing: scenes of strangers may name any file as their list
std::vector<std::string> vn_listedPictures(const std::string &list);

// The pictures of a scene on their way into a folder. What lies there under the same name may belong to other scenes, so a
// picture that meets another one gets a free name, and the scene's textures have to follow:
//
//     PictureCopies copies(folder);
//     copies.keep(shownFromThere);
//     for (picture ...)
//         copies.add(picture, copies.meetsStranger(picture) && mayReplace(picture));
//     ... the last question is answered, now for the files ...
//     if (copies.copy(picture))
//         texture->picName = copies.nameOf(picture);
//
// Pictures are named as textures name them: paths without ".pic".
class PictureCopies
{
  public:
    explicit PictureCopies(std::string toFolder = "") : folder(std::move(toFolder)) {} // ends in "/"

    // The scene shows it where it lies, so nothing takes its place.
    void keep(const std::string &picture);

    // Whether there is another picture of its name, which the scene doesn't show. isSequence: all frames come along,
    // whichever is named
    bool meetsStranger(const std::string &picture, bool isSequence) const;

    // The files that it would meet, and their states: what the answer of a user counts for
    std::string namesakes(const std::string &picture, bool isSequence) const;

    // Settles its name. replaces: it takes the stranger's place
    void add(const std::string &picture, bool isSequence, bool replaces);

    // False: some file didn't come, and textures stay with the picture
    bool copy(const std::string &picture, bool isSequence, bool remote = false);

    // What a texture calls the copy, which may show another frame of the sequence; empty when there is none
    std::string nameOf(const std::string &picture, bool isSequence) const;

    // A list of pictures, which a texture plays line by line, brings these along as well. Answers the path of one that names the
    // copies; empty when it couldn't come. stays: tells of a picture's path that everybody finds it. failed: grows by the pictures
    // that are there, but didn't come
    std::string copyList(const std::string &list, bool (*stays)(const std::string &path) = nullptr,
                         size_t *failed = nullptr);

  private:
    struct Copy {
        std::string stem;                                       // whole path, without the number of a frame
        std::vector<std::pair<std::string, std::string>> files; // from, to: paths on the disk
    };
    enum class Meets { nobody, stranger, whatStays };

    Copy copyAs(const std::string &picture, bool isSequence, int number) const;
    Meets whatMeets(const Copy &copy, bool isSequence) const;

    const std::set<std::string> &framesBefore() const;
    std::vector<std::string> framesBeside(const std::string &file) const;
    bool joinsStrangers(const std::string &file, const std::string &source) const;
    void willShow(const std::string &file, const std::string &from);

    bool isThere(const std::string &path) const;
    std::string keepList(const std::string &list, const std::string &text) const;

    std::string folder;
    std::map<std::string, Copy>
        copies; // by what they are called at their source; sequences with a dot behind
    std::map<std::string, std::string>
        shown; // files of the folder that the scene will show: what they will hold
    std::map<std::string, std::set<std::string>>
        sources; // sequences of the folder that the scene will show: those that their frames are from
    mutable std::optional<std::set<std::string>> before; // numbered files that lay there at first
};
