#pragma once

#include <span>

struct dl_phdr_info;

// An object that is loaded calls other functions than those that it names. Only its own calls change.
struct vn_ReplacedCall {
    const char *name;
    const void *function;
};
void vn_replaceCalls(const dl_phdr_info &object, std::span<const vn_ReplacedCall> calls);
