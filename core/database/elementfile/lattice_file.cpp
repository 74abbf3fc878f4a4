/*
 * Saves lattices as 16-bit codes followed by values, and reads them back into a model or into an
 * array. Reading gathers settings until code 4, which brings the points and completes a lattice;
 * that lattice goes to a callback, which becomes its owner. The same loop thus serves scenes and
 * separate files, which differ in their callback and in the treatment of unknown codes. Code 0
 * ends the list.
 */
#include <functional>
#include <stdlib.h>

#include "core/database/elementfile.h"
#include "core/database/elementfile/chunks.h"
#include "core/database/elementfile/element_stream.h"
#include "core/database/elementfile/records.h"
#include "core/database/sceneelem.h"
#include "core/deform/lattice.h"
#include "core/model/model.h"
#include "core/system/errors.h"
#include "core/system/status.h"

// The lattices in one list of a model, one after the other. Each has settings in fields, followed by its points.
// Settings that a lattice doesn't contain are those of the lattice before it.

static constexpr uint32_t latticeMagic = 0x5380F638, latticeTag = 0x4E4C4154; // "NLAT"
static constexpr char notAllocated[] = "LatticeBinaryRead: cannot allocate lattice or null ptr, skipping.";

// Number of points, or 0 if a dimension is below 1. The first factor is widened before
// multiplying, since three 16-bit dimensions can exceed 32 bits: 2000 x 2000 x 2000 gives
// 8000000000.
static int64_t pointCount(const VN_Lattice &lattice)
{
    if (lattice.nx < 1 || lattice.ny < 1 || lattice.nz < 1)
        return 0;
    return int64_t(lattice.nx) * lattice.ny * lattice.nz;
}

// --- writing

int VN_latticeBinaryWrite(FILE *file, int count, VN_Lattice **lattices)
{
    if (count < 1 || !lattices)
        return 0;

    BinaryWriter out{file, VN_versionOutput};
    const auto writeWords = [&](uint16_t code, std::initializer_list<int> values) {
        out.write<uint16_t>(code);
        for (const int value : values)
            out.write<int16_t>(int16_t(value));
    };
    const auto writeVector = [&](uint16_t code, const VN_Vector &value) {
        out.write<uint16_t>(code);
        out.write<VN_Vector>(value);
    };

    for (int i = 0; i < count; ++i) {
        const VN_Lattice *lattice = lattices[i];
        if (!lattice)
            continue;
        // The dimensions must precede code 4, because the reader computes from them how many
        // points follow: 2, 3 and 4 mean 24. All settings are repeated for each lattice, so none
        // is inherited from the one before.
        writeWords(1, {lattice->active});
        writeWords(2, {lattice->nx, lattice->ny, lattice->nz});
        writeWords(3, {lattice->interpX, lattice->interpY, lattice->interpZ});
        writeVector(6, lattice->boxMin);
        writeVector(7, lattice->boxMax);
        writeVector(8, lattice->cell);
        // A lattice without points gets no code 4, so reading produces nothing for it.
        if (const int64_t points = pointCount(*lattice)) {
            out.write<uint16_t>(4);
            out.write(lattice->points, points);
        }
    }
    out.write<uint16_t>(0);
    return 1;
}

// --- reading

// Called with each lattice, or with null if there was no memory for it; its points were skipped then.
using TakeLattice = std::function<void(VN_Lattice *)>;

static VN_Lattice *readPoints(BinaryReader &in, const VN_Lattice &settings)
{
    int64_t nbRead;
    // The points are read before any allocation is checked, so the file stands behind them even if
    // this returns null.
    VN_Vector *points = in.block<VN_Vector>(pointCount(settings), &nbRead);

    auto *lattice = static_cast<VN_Lattice *>(VN_calloc(1, sizeof(VN_Lattice)));
    auto *flags = static_cast<uint16_t *>(VN_calloc(nbRead, sizeof(uint16_t)));
    if (!points || !lattice || !flags) {
        free(points);
        free(lattice);
        free(flags);
        return nullptr;
    }
    *lattice = settings;
    lattice->points = points;
    lattice->flags = flags;
    return lattice;
}

static void readLattices(BinaryReader &in, bool skipUnknown, const TakeLattice &take)
{
    VN_Lattice settings = {};
    while (const uint16_t code = in.next<uint16_t>()) {
        switch (code) {
        case 1:
            in.read(&settings.active);
            break;
        case 2:
            for (int16_t *count : {&settings.nx, &settings.ny, &settings.nz})
                *count = in.next<int16_t>();
            break;
        case 3:
            for (VN_LatInterp *interp : {&settings.interpX, &settings.interpY, &settings.interpZ})
                *interp = VN_LatInterp(in.next<int16_t>());
            break;
        case 4: {
            VN_Lattice *lattice = pointCount(settings) > 0 ? readPoints(in, settings) : nullptr;
            // A lattice cut off by the end of the file is disposed of here and doesn't reach the
            // callback. With 0 points neither branch calls it, since there is nothing to report.
            if (in.ended)
                VN_latticeDispose(&lattice);
            else if (pointCount(settings) > 0)
                take(lattice);
            break;
        }
        case 6:
            in.read(&settings.boxMin);
            break;
        case 7:
            in.read(&settings.boxMax);
            break;
        case 8:
            in.read(&settings.cell);
            break;
        default:
            if (skipUnknown)
                vn_fileSkipField(in.file, code);
        }
    }
}

int VN_latticeBinaryRead(FILE *file, __VN_Model *model, int branch, fcurve **, void *)
{
    BinaryReader in{file, VN_versionInput};
    int index = 0;
    readLattices(in, /*skipUnknown=*/false, [&](VN_Lattice *lattice) {
        // Without a model the list is still read to its end, and each lattice is freed after the
        // message.
        if (lattice && model) {
            VN_modelAddILattice(model, branch, index, lattice);
            if (index == 0)
                VN_edAddLattice(model, branch);
        } else {
            VN_statusDisplayMessage(notAllocated, VN_SEVERITY_ERROR);
            VN_latticeDispose(&lattice);
        }
        // Counts failed lattices too, so the later ones keep their places in the list.
        ++index;
    });
    return 1;
}

// --- separate files of lattices, which have a tag that files of scenes don't have

bool VN_latticeWriteBinaryFile(const char *name, int count, float version, VN_Lattice **lattices)
{
    ElementOutput target(name, ".lat");
    if (!target.file())
        return false;

    vn_newheaderBinaryWrite(target.file(), int(latticeMagic), version, nullptr);
    BinaryWriter out{target.file(), version};
    out.write<uint32_t>(latticeTag);
    VN_latticeBinaryWrite(out.file, count, lattices);
    return target.keep();
}

// The array and its lattices pass to the caller. *count is set only if the file could be opened.
VN_Lattice **VN_latticeReadBinaryFile(const char *name, int *count)
{
    ElementInput source(name, ".lat");
    if (!source.file())
        return nullptr;

    float version;
    VN_dbfileReadBinHeader(source.file(), &version, nullptr);
    BinaryReader in{source.file(), version};
    // Steps over latticeTag, which the writer puts between the header and the first code.
    in.next<uint32_t>();

    // The limit keeps the number of lattices within the int that *count holds.
    GrowingRow<VN_Lattice *> lattices{INT32_MAX};
    readLattices(in, /*skipUnknown=*/true, [&](VN_Lattice *lattice) {
        if (!lattice)
            VN_displayStatusError(notAllocated);
        // A lattice that the row can't take has no owner, so it is freed here.
        if (!lattices.add(lattice))
            VN_latticeDispose(&lattice);
    });
    *count = int(lattices.count);
    return lattices.items;
}
