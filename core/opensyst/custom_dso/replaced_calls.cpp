// An object has a slot with the address of each function that it imports. The loader fills these slots.

#include "core/opensyst/custom_dso/replaced_calls.h"

#include <link.h>
#include <string.h>
#include <sys/mman.h>
#include <unistd.h>

#include <algorithm>

namespace
{
class Slots
{
  public:
    explicit Slots(const dl_phdr_info &loaded) : object(loaded)
    {
        for (int i = 0; i < object.dlpi_phnum; ++i) {
            const ElfW(Phdr) &segment = object.dlpi_phdr[i];
            if (segment.p_type == PT_DYNAMIC)
                readTables(reinterpret_cast<const ElfW(Dyn) *>(object.dlpi_addr + segment.p_vaddr));
            if (segment.p_type == PT_GNU_RELRO) {
                protectedFrom = pageOf(object.dlpi_addr + segment.p_vaddr);
                protectedTo = pageOf(object.dlpi_addr + segment.p_vaddr + segment.p_memsz);
            }
        }
    }

    void replace(std::span<const vn_ReplacedCall> calls) const
    {
        for (const std::span<const ElfW(Rela)> table : {data, functions})
            for (const ElfW(Rela) & slot : table)
                if (const size_t symbol = ELF64_R_SYM(slot.r_info); symbol && symbols && names) {
                    const char *name = names + symbols[symbol].st_name;
                    const auto call = std::ranges::find_if(
                        calls, [=](const vn_ReplacedCall &one) { return strcmp(one.name, name) == 0; });
                    if (call != calls.end())
                        write(object.dlpi_addr + slot.r_offset, call->function);
                }
    }

  private:
    static ElfW(Addr) pageOf(ElfW(Addr) address) { return address & -ElfW(Addr)(sysconf(_SC_PAGESIZE)); }

    void readTables(const ElfW(Dyn) * entry)
    {
        const ElfW(Rela) *firstData = nullptr, *firstFunction = nullptr;
        size_t dataSize = 0, functionSize = 0;
        for (; entry->d_tag != DT_NULL; ++entry) {
            // Some loaders leave addresses relative to the object.
            const ElfW(Addr) value = entry->d_un.d_ptr;
            const ElfW(Addr) address = value < object.dlpi_addr ? value + object.dlpi_addr : value;
            switch (entry->d_tag) {
            case DT_RELA:
                firstData = reinterpret_cast<const ElfW(Rela) *>(address);
                break;
            case DT_RELASZ:
                dataSize = value / sizeof(ElfW(Rela));
                break;
            case DT_JMPREL:
                firstFunction = reinterpret_cast<const ElfW(Rela) *>(address);
                break;
            case DT_PLTRELSZ:
                functionSize = value / sizeof(ElfW(Rela));
                break;
            case DT_SYMTAB:
                symbols = reinterpret_cast<const ElfW(Sym) *>(address);
                break;
            case DT_STRTAB:
                names = reinterpret_cast<const char *>(address);
                break;
            default:
                break;
            }
        }
        data = {firstData, firstData ? dataSize : 0};
        functions = {firstFunction, firstFunction ? functionSize : 0};
    }

    // The page may be read-only since the loader has finished.
    void write(ElfW(Addr) address, const void *function) const
    {
        const ElfW(Addr) page = pageOf(address);
        const bool isProtected = page >= protectedFrom && page < protectedTo;
        const auto allow = [=](int access) {
            return mprotect(reinterpret_cast<void *>(page), size_t(sysconf(_SC_PAGESIZE)), access) == 0;
        };
        if (isProtected && !allow(PROT_READ | PROT_WRITE))
            return;
        *reinterpret_cast<const void **>(address) = function;
        if (isProtected)
            allow(PROT_READ);
    }

    const dl_phdr_info &object;
    std::span<const ElfW(Rela)> data, functions;
    const ElfW(Sym) *symbols = nullptr;
    const char *names = nullptr;
    ElfW(Addr) protectedFrom = 0, protectedTo = 0;
};
} // namespace

void vn_replaceCalls(const dl_phdr_info &object, std::span<const vn_ReplacedCall> calls)
{
    Slots(object).replace(calls);
}
