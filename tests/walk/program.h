#pragma once

#include <filesystem>
#include <functional>
#include <ostream>
#include <string>

// The program as a person finds it, with the walked scene, which is saved. It starts once for all tests: whoever changes the
// scene does it in a process of its own. Tests may save into the database "walk" of its home; "saved" stays as it was at the start.
struct WalkedProgram {
    std::filesystem::path home, project; // where commands write, and where the tests were started
    bool isReady, isPlain;               // isPlain: the scene of makeWalkedScene
};
const WalkedProgram &walkedProgram();

std::string toldByChild(const std::function<void(std::ostream &)> &work);

// The current scene into its database, and from there. A program without an editor asks nobody, and has only the marks that a
// load leaves
void saveCurrent(bool withEditor = true);
void reopenCurrent(bool withEditor = true);

// The scene of a sample program, made and loaded. scene: empty, it can't be
struct Sample {
    std::string folder, scene;
};
Sample loadSample(const std::string &name);
