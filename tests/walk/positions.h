#pragma once

#include <map>
#include <string>
#include <vector>

// Returns positions, shapes and appearance of everything at the scene's current time: the points and materials of
// models and their own values, cameras and lights, and values set by f-curves. Each is named by its owner.
using Positions = std::map<std::string, std::vector<float>>;
Positions positions();

// The same at another frame. The scene itself doesn't go there, as it would lose values that were set by hand on
// animated objects.
Positions positionsAt(int frame);

// Names of those that differ by more than rounding
std::string differing(const Positions &a, const Positions &b);

// Returns the models whose points have moved. joined: the points of deleted models are looked for in other models.
std::string strayed(const Positions &now, const Positions &then, bool joined);
