#pragma once

#include <map>
#include <string>
#include <vector>

// Where everything is at the scene's time, by what it belongs to: the points and looks of models as well as their own
// values, cameras and lights, and what f-curves set. Other numbers of points are another shape.
using Positions = std::map<std::string, std::vector<float>>;
Positions positions();

// At another frame, which the scene itself doesn't visit: it would lose what a hand has given to animated objects.
Positions positionsAt(int frame);

std::string differing(const Positions &a,
                      const Positions &b); // whose they are that aren't the same, beyond rounding

// Models with points that have gone from where they were. joined: those of models that are gone are in others now
std::string strayed(const Positions &now, const Positions &then, bool joined);
