#pragma once

#include <map>
#include <string>

struct __VN_Elem;

// A small scene that has one of everything, in which the walk runs its commands.
void makeWalkedScene(const std::string &pictures);

// What a save would write of the current scene, by chapter and name; "SCENES" has the description. It changes nothing
std::map<std::string, std::string> writtenScene();
std::string nameInScene(const __VN_Elem *elem);
