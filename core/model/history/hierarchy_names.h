#pragma once

#include <optional>
#include <vector>

#include "core/database/file_name.h"
#include "core/model/history/relations.h"

namespace history
{

// The names of hierarchies and of their animation, by which they find their files. Models that join another hierarchy share
// its prefix, and where one is called so already, they get another name
class HierarchyNames
{
  public:
    void addRoot(__VN_Model *root); // of its animation alone

    // Of a branch that joins the hierarchy, or is cut off: all in it, and who has one of their names there
    void addJoined(__VN_Model *branch, __VN_Model *above);

    HierarchyNames present() const; // those that the same have now
    void give() const;

  private:
    struct Named {
        Named(int chapter, const __VN_Elem *elem);
        void give(__VN_Elem *elem) const;

        End owner;
        vn_FileName file;
        int isNew, shared;
    };
    struct Root {
        explicit Root(__VN_Model *of);

        __VN_Model *model;
        std::optional<Named> animation; // none: it has no file of its own
    };

    std::vector<Named> models;
    std::vector<Root> roots;
};

} // namespace history
