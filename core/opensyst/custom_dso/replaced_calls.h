#pragma once

#include <span>

struct dl_phdr_info;

// Makes a loaded object call other functions than those that it names. Calls from other objects don't change.
struct vn_ReplacedCall {
    const char *name;
    const void *function;
};
void vn_replaceCalls(const dl_phdr_info &object, std::span<const vn_ReplacedCall> calls);
