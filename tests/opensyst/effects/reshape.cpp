// The program of an effect that exchanges models: it returns each model green and one unit higher, or one for each
// model that came with it.
//
//     reshape          each model
//     reshape not      returns the model unchanged
//     reshape tags     tags the points that weren't tagged
//     reshape shapes   for frames 5 and 9, one unit higher each time
//     reshape places   keys of a model named box
//     reshape picture  makes layer.pic for frame.pic: red; the first column opaque, the second one 50% transparent

#include <arpa/inet.h>
#include <unistd.h>

#include <string>

#include "core/database/elementfile.h"
#include "core/geometry/mesh.h"
#include "core/matter/material.h"
#include "core/model/model.h"
#include "core/picture/picture.h"
#include "sceneapi/scene.h"

static void lift(__VN_Model *model)
{
    auto *mesh = static_cast<VN_Mesh *>(model->data[0]);
    for (int i = 0; i < mesh->nbVertices; ++i)
        mesh->vertices[i].position.y += 1;
}

static void invertTags(FILE *answer)
{
    uint32_t count;
    if (fread(&count, sizeof count, 1, stdin) != 1)
        return;
    fwrite(&count, sizeof count, 1, answer);
    for (uint32_t i = ntohl(count); i > 0; --i)
        putc(!getchar(), answer);
}

static int makeLayer()
{
    VN_Picture picture = {};
    if (!VN_pictureRead("frame.pic", &picture))
        return 1;
    for (int i = 0; i < picture.width * picture.height; ++i) {
        const int column = i % picture.width;
        picture.red[i] = picture.alpha[i] = column == 0 ? 255 : column == 1 ? 128 : 0;
        picture.green[i] = picture.blue[i] = 0;
    }
    const bool isWritten = VN_pictureWrite("layer.pic", &picture, nullptr);
    VN_pictureDispose(&picture);
    return !isWritten;
}

int main(int count, char **arguments)
{
    FILE *answer = fdopen(dup(STDOUT_FILENO), "w");
    dup2(STDERR_FILENO, STDOUT_FILENO); // stdout carries the answer; messages go to stderr
    const std::string wish = count > 1 ? arguments[1] : "";
    if (wish == "picture")
        return makeLayer();
    if (wish == "places") {
        fputs("5\n0\nbox\n1 2 3\n-1\n9\n0\nbox\n4 5 6\n-1\n-1\n", answer);
    } else if (wish == "tags") {
        invertTags(answer);
    } else if (QLN_InitInternal("rsrc", /*loadDatabases=*/0, "SDKv1.70.2") == 0) {
        while (__VN_Model *model = VN_fdmodelBinaryRead(stdin, nullptr, 0)) {
            if (wish == "not") {
                VN_fdmodelBinaryWrite(answer, model, /*markSaved=*/0);
                fflush(answer);
                continue;
            }
            __VN_Material *green = VN_materialAllocate();
            green->diffuse = {0, 1, 0, 0};
            VN_materialAssociate(model, green, /*force=*/1, /*askProjection=*/0, /*projection=*/0);
            for (const int frame : {5, 9}) {
                for (__VN_Model *part = model; part; part = VN_modelNextSon(model, part))
                    lift(model);
                if (wish == "shapes")
                    fprintf(answer, "%d\n", frame);
                VN_fdmodelBinaryWrite(answer, model, /*markSaved=*/0);
                if (wish != "shapes")
                    break;
            }
            if (wish == "shapes")
                fputs("-1\n", answer);
            fflush(answer);
        }
    }
    fflush(answer);
    while (getchar() != EOF)
        ;
    _exit(0); // the models live until the end
}
