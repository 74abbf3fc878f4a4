#pragma once

#include <map>
#include <set>
#include <string>
#include <utility>
#include <vector>

struct __VN_Model;
struct VN_Metaball;
struct VN_MetaSystem;

// The groups of a system, while the user arranges them and in the undo history. The system itself changes when they are
// stored
struct vn_MetaGrouping {
    std::vector<VN_Metaball *> balls;
    std::vector<const __VN_Model *> owners; // of the balls, which may have gone since and come back as others
    std::vector<int> groupOf;               // of each ball; -1 none
    std::vector<std::string> groups;
    // The owners and the groups that don't blend, as the system lists them: their order is in the files
    std::vector<const __VN_Model *> listed;
    std::vector<std::pair<std::string, std::string>> listedApart;
    std::set<std::pair<int, int>> apart; // the groups that don't blend; the lower number first
    int current = -1;                    // group; -1 none

    explicit vn_MetaGrouping(const VN_MetaSystem *system);
    void storeIn(VN_MetaSystem *system) const;
    void giveBackTo(VN_MetaSystem *system) const;    // which may have lost balls since, or got others
    bool isSame(const vn_MetaGrouping &other) const; // balls in no group don't count

    bool add(const std::string &name);    // or finds it; becomes the current one. False: no name
    bool rename(const std::string &name); // false: no name, or that of another group
    void remove();
    void toggleBall(int ball);
    void toggleApart(int group); // whether it blends with the current one
    bool isApart(int group) const;

  private:
    std::map<const __VN_Model *, int> members() const; // with their groups
};
