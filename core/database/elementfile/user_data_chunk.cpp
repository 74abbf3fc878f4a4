/*
 * Moves a chain of tagged user data nodes to and from a file. An entry consists of the tag's
 * length and text, the kind, the size of the data and the data. vn_userDataWrite emits only
 * entries, so its caller first writes the count that vn_userDataSize finds with the same
 * withoutCustom, as vn_userDataBlockWrite does.
 */
#include <stdlib.h>
#include <string.h>
#include <string>

#include "core/database/elementfile/chunks.h"
#include "core/model/model.h"

bool vn_isEffectTag(const char *tag)
{
    // "CUSA" to "CUSD" pass, "CUSE" and "CUSAB" don't. The length is checked first, so tag[3] is a
    // real letter.
    return strlen(tag) == 4 && strncmp(tag, "CUS", 3) == 0 && tag[3] >= 'A' && tag[3] <= 'D';
}

static bool isSkipped(const __VN_UserNode *node, bool withoutCustom)
{
    return !node->tag || (withoutCustom && vn_isEffectTag(node->tag));
}

int64_t vn_userDataSize(const __VN_UserNode *chain, int withoutCustom, int32_t *entries)
{
    constexpr int numbers = 10; // bytes for the length of a tag, the kind and the size
    // Starts with the 4 bytes of the entry count. A single node with a tag of 4 letters and 100
    // bytes of data gives 4 + 10 + 4 + 100 = 118.
    int64_t bytes = 4;
    *entries = 0;
    for (const __VN_UserNode *node = chain; node; node = node->next)
        if (!isSkipped(node, withoutCustom)) {
            bytes += numbers + int64_t(strlen(node->tag)) + node->size;
            ++*entries;
        }
    return bytes;
}

void vn_userDataWrite(BinaryWriter &out, const __VN_UserNode *chain, int withoutCustom)
{
    for (const __VN_UserNode *node = chain; node; node = node->next) {
        if (isSkipped(node, withoutCustom))
            continue;
        const size_t length = strlen(node->tag);
        out.write<int32_t>(int32_t(length));
        out.write(node->tag, length);
        out.write<int16_t>(node->kind);
        out.write<int32_t>(node->size);
        out.write(static_cast<const char *>(node->data), node->size);
    }
}

void vn_userDataRead(BinaryReader &in, __VN_UserNode **chain)
{
    // Goes to the last link, so new nodes come behind those that the chain already has.
    while (*chain)
        chain = &(*chain)->next;

    const int32_t entries = in.next<int32_t>();
    for (int32_t i = 0; i < entries && !in.ended; ++i) {
        const std::vector<char> tag = in.array<char>(in.next<int32_t>());
        const int16_t kind = in.next<int16_t>();
        int64_t size;
        char *data = in.block<char>(in.next<int32_t>(), &size);

        // The tag has no final 0 in the file; the string adds the one that vn_newUserNode needs.
        __VN_UserNode *node =
            in.ended ? nullptr : vn_newUserNode(std::string(tag.data(), tag.size()).c_str(), kind);
        if (!node) {
            // No node owns the data yet, so it is freed here. Nodes finished before this one stay
            // in the chain.
            free(data);
            return;
        }
        node->data = data;
        node->size = int32_t(size);
        *chain = node;
        chain = &node->next;
    }
}

void vn_userDataBlockRead(BinaryReader &in, __VN_UserNode **chain)
{
    in.next<int32_t>(); // the size of the block, which only other readers need to skip it
    vn_userDataRead(in, chain);
}

void vn_userDataBlockWrite(RecordWriter &out, const __VN_UserNode *chain)
{
    int32_t entries;
    stored<int32_t>(out, vn_userDataSize(chain, /*withoutCustom=*/0, &entries));
    out.write<int32_t>(entries);
    vn_userDataWrite(out, chain, /*withoutCustom=*/0);
}

__VN_UserNode *vn_newUserNode(const char *tag, int kind)
{
    auto *node = static_cast<__VN_UserNode *>(VN_calloc(1, sizeof(__VN_UserNode)));
    if (!node || !(node->tag = strdup(tag))) {
        // Serves both failures, since free accepts null.
        free(node);
        return nullptr;
    }
    node->kind = int16_t(kind);
    return node;
}
