#pragma once

#include <string>

struct VN_DbListNode;

// The folder of an element below its chapter, which is the same in any database: "" or a path that ends in "/".
// Elements from outside of databases are written to the top of the chapter
std::string vn_folderInChapter(const VN_DbListNode *node);

// A copy of the names by which an element finds its file, kept while the element has other names
struct vn_FileName {
    explicit vn_FileName(const VN_DbListNode *node); // null: all texts are empty
    bool hasName(const VN_DbListNode *node) const;   // compares only the name, not prefix and version
    void giveBack(VN_DbListNode *node) const;        // restores everything but the name

    std::string prefix, name, version, precision, directory;
};
