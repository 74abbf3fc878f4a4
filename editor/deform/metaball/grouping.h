#pragma once

#include <set>
#include <string>
#include <utility>
#include <vector>

struct VN_Metaball;
struct VN_MetaSystem;

// The groups of a system while the user arranges them. The system itself changes when they are stored.
struct vn_MetaGrouping {
    std::vector<VN_Metaball *> balls;
    std::vector<int> groupOf; // of each ball; -1 none
    std::vector<std::string> groups;
    std::set<std::pair<int, int>> apart; // the groups that don't blend; the lower number first
    int current = -1;                    // group; -1 none

    explicit vn_MetaGrouping(const VN_MetaSystem *system);
    void storeIn(VN_MetaSystem *system) const;

    bool add(const std::string &name);    // or finds it; becomes the current one. False: no name
    bool rename(const std::string &name); // false: no name, or that of another group
    void remove();
    void toggleBall(int ball);
    void toggleApart(int group); // whether it blends with the current one
    bool isApart(int group) const;
};
