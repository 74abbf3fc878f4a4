#pragma once

#include <optional>
#include <vector>

#include "core/database/file_name.h"
#include "core/model/history/relations.h"

namespace history
{

// The names of hierarchies and of their animation, which are also the names of their files. All models of a hierarchy
// share its prefix. A model that joins another hierarchy gets a new name if its own is taken there
class HierarchyNames
{
  public:
    void addRoot(__VN_Model *root); // only the name of its animation

    // For a branch that joins the hierarchy or is cut off: keeps the names of all its models, and of the models of the
    // hierarchy that have the same names
    void addJoined(__VN_Model *branch, __VN_Model *above);

    HierarchyNames present() const; // the present names of the same models
    void apply() const;

  private:
    struct ElementName {
        ElementName(int chapter, const __VN_Elem *elem);
        void apply(__VN_Elem *elem) const;

        RelationEnd owner;
        vn_FileName file;
        int isNew, shared;
    };
    struct AnimationName {
        explicit AnimationName(__VN_Model *model);

        __VN_Model *model;
        std::optional<ElementName> animation; // none: the animation has no file of its own
    };

    std::vector<ElementName> models;
    std::vector<AnimationName> roots;
};

} // namespace history
