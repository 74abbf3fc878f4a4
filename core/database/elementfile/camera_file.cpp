/*
 * Saves and loads a camera, either as a record in a stream that the caller has open or as a .cam
 * file of its own. Both directions go through cameraField, where the type of the stream decides
 * whether a value is read or written, so the layout of a field is stated once. Positions, user
 * data and codes that are no longer written are handled by the loops around it. The functions for
 * whole files add a header and then use the same record code.
 */
#include <stdio.h>

#include "core/database/elementfile.h"
#include "core/database/elementfile/chunks.h"
#include "core/database/elementfile/element_stream.h"
#include "core/database/elementfile/records.h"
#include "core/matter/camera.h"
#include "core/model/model.h"
#include "core/system/errors.h"
#include "core/system/read_file.h"
#include "core/system/status.h"

// The record of a camera has no table: a code comes before each field, and 0 ends the record.

static constexpr int cameraMagic = 0x5380F636;

// The size in this code is wrong, so readers can't use it to skip the field.
static constexpr uint16_t projectionPlane = 0x1614, oldProjectionPlane = 20, userData = 0xFF15;

// Only written for cameras that use it; readers that don't know the field skip it.
static constexpr uint16_t automaticFov = 0x0216;

static constexpr uint16_t positionField = 3, interestField = 4;

// Field 5 comes before 6, which holds all three rotations, so on reading the z from 6 replaces the
// one from 5. A code added here needs a case in cameraField or a branch in the writer; otherwise
// the code is written with no data after it.
static constexpr uint16_t fieldsWritten[] = {
    3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15, 16, 17, 18, projectionPlane};

// Returns false for a code without a case, before anything is read from the stream, so that
// readCamera can still skip the field.
template <class Io, class Camera>
static bool cameraField(Io &io, int code, Camera &camera)
{
    switch (code) {
    case 5:
        return storedValue(io, camera.rotation.z);
    case 6:
        return storedValues(io, camera.rotation.x, camera.rotation.y, camera.rotation.z);
    case 7:
        return storedValue(io, camera.nearPlane);
    case 8:
        return storedValue(io, camera.farPlane);
    case 9:
        return storedValue(io, camera.focalLength);
    case 10:
        return storedValue(io, camera.fStop);
    case 11:
        return storedValue(io, camera.focusDistance);
    case 12:
        return storedValue(io, camera.fov);
    case 13:
        return storedLow<int16_t>(io, camera.dofType);
    case 14:
        return storedValue(io, camera.nearFocus);
    case 15:
        return storedValue(io, camera.farFocus);
    case 16:
        return storedValue(io, camera.outOfFocus);
    case 17:
        return storedValue(io, camera.maxCoc);
    case 18:
        return stored<int16_t>(io, camera.fileFlag);
    case automaticFov:
        return stored<int16_t>(io, camera.autoFov);
    // Both codes have the same layout: a 16-bit flag, then five values. The && also fixes the
    // order in which they are stored.
    case oldProjectionPlane:
    case projectionPlane:
        return stored<int16_t>(io, camera.projPlaneActive) && storedValue(io, camera.projPlaneDistance) &&
               storedValue(io, camera.projPlaneWidth) && storedValue(io, camera.projPlaneHeight) &&
               storedValue(io, camera.projPlaneOffset[0]) && storedValue(io, camera.projPlaneOffset[1]);
    }
    return false;
}

int VN_cameraBinaryWrite(FILE *file, VN_Camera *camera)
{
    // Nothing is written for a null camera, not even the closing 0.
    if (!camera)
        return 0;

    RecordWriter out{{file, VN_versionOutput}};
    for (const uint16_t code : fieldsWritten) {
        out.write<uint16_t>(code);
        // cameraField has no case for 3 and 4, because positions have their own readers and
        // writers.
        if (code == positionField || code == interestField)
            vn_positionBinaryWrite(out, code == positionField ? &camera->position : &camera->interest);
        else
            cameraField(out, code, *camera);
    }
    // readCamera sets autoFov to 0 before it reads the fields, so leaving out a 0 loses nothing.
    if (camera->autoFov) {
        out.write<uint16_t>(automaticFov);
        cameraField(out, automaticFov, *camera);
    }
    if (camera->userData) {
        out.write<uint16_t>(userData);
        vn_userDataBlockWrite(out, camera->userData);
    }
    out.write<uint16_t>(0);
    return !out.refused;
}

// ofScene: positions may have the old form.
static void readCamera(RecordReader &in, VN_Camera *camera, bool ofScene)
{
    // These get their defaults before any field is read. A file without the automaticFov field
    // would otherwise leave the flag of an earlier read in a camera that is used again.
    camera->layoutFlag = 1;
    camera->pathValues[0] = camera->pathValues[1] = 0;
    camera->autoFov = 0;

    uint16_t code = in.next<uint16_t>();
    vn_fileWasCut |= code == 0; // a camera always has fields
    for (; code; code = in.next<uint16_t>()) {
        if (code == 1 || code == 2) { // this field and 19 aren't written any more
            in.next<int16_t>();
        } else if (code == positionField || code == interestField) {
            VN_Vector *position = code == positionField ? &camera->position : &camera->interest;
            if (ofScene)
                oldpositionBinaryRead(in, position, camera,
                                      code == positionField ? VN_CAMERA_POSITION : VN_CAMERA_INTEREST);
            else
                vn_positionBinaryRead(in, position);
        } else if (code == 19) {
            // The value has no member any more; it is read only to reach the next code.
            vn_valueBinaryRead(in, nullptr);
        } else if (code == userData) {
            VN_userDataDispose(&camera->userData); // from an earlier file, if this camera was read before
            vn_userDataBlockRead(in, &camera->userData);
        } else if (!cameraField(in, code, *camera)) {
            vn_fileSkipField(in.file, code);
        }
    }
}

int VN_cameraBinaryRead(FILE *file, VN_Camera *camera)
{
    RecordReader in{{file, VN_versionInput}};
    if (!camera) {
        VN_statusDisplayMessage("CameraBinaryRead: cannot allocate camera, skipping.", VN_SEVERITY_ERROR);
        while (in.next<uint16_t>()) {
        }
        return 0;
    }
    readCamera(in, camera, /*ofScene=*/true);
    return 1;
}

bool VN_cameraWriteBinaryFile(const char *name, float version, VN_Camera *camera)
{
    ElementOutput target(name, ".cam");
    // The && stops at the first failure, so keep() is reached only if both the header and the
    // record were written.
    return target.file() && vn_newheaderBinaryWrite(target.file(), cameraMagic, version, nullptr) &&
           VN_cameraBinaryWrite(target.file(), camera) && target.keep();
}

VN_Camera *VN_cameraReadBinaryFile(const char *name)
{
    const ElementInput source(name, ".cam");
    // The camera is created only once the file is open, so a missing file leaves no unused camera
    // behind.
    VN_Camera *camera = source.file() ? VN_newCamera("Perspective_def", VN_CAMERA_PERSPECTIVE) : nullptr;
    if (!camera)
        return nullptr;

    // The header must be read first: it fills VN_versionInput, which the reader on the next line
    // takes as its version, and the field codes follow it.
    VN_dbfileReadBinHeader(source.file(), &VN_versionInput, nullptr);
    RecordReader in{{source.file(), VN_versionInput}};
    readCamera(in, camera, /*ofScene=*/false);
    return camera;
}
