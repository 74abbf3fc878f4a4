#pragma once

#include <filesystem>
#include <functional>
#include <ostream>
#include <string>

// The program with the walked scene, which is saved. It starts once for all tests, so tests must change the scene only
// in child processes. They may save into the database "walk" in `home`; the database "saved" always has the original
// scene.
struct WalkedProgram {
    std::filesystem::path home, project; // for written files; where the tests were started
    bool isReady, isPlain;               // isPlain: the scene of makeWalkedScene
};
const WalkedProgram &walkedProgram();

void openTiedScene(); // in place of the walked one, for all further tests

// Gives a child process files of its own in a folder of `home`, and returns that folder.
std::filesystem::path useOwnFolder(const std::string &name);

// Binds this process to one processor, so that it starts no threads. These would cost more than they help in tests.
void stayOnProcessor(int number);

std::string toldByChild(const std::function<void(std::ostream &)> &work);

// Saves the current scene into its database, or loads it from there. Without the editor no questions are asked, and
// only the marks left by a load tell what has changed.
void saveCurrent(bool withEditor = true);
void reopenCurrent(bool withEditor = true);

// Makes the scene of a sample program and loads it. If that fails, `scene` is empty.
struct Sample {
    std::string folder, scene;
};
Sample loadSample(const std::string &name);
