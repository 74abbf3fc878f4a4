/*
 * Reads cluster animation from a text file, or from the open pipe, into a model whose clusters
 * already exist. After the header, each node is read word by word into key data of its own, which
 * goes to the named cluster only at the end and only if the numbers of points agree. All readers
 * share the file position, so each must stop exactly where the next one starts; lists end at the
 * first word that doesn't look like a number.
 */
#include "core/deform/cluster.h"

#include <ctype.h>
#include <stdlib.h>
#include <string.h>
#include <string>
#include <vector>

#include "core/database/scenefile.h"
#include "core/model/model.h"
#include "core/model/model_types.h"
#include "core/system/errors.h"
#include "core/system/finite.h"
#include "core/system/read_file.h"
#include "core/system/status.h"
#include "core/system/tokens.h"

static int skipSpace(FILE *file)
{
    // The character returned has been taken from the file, so the caller must use it or put it
    // back. EOF isn't a space and ends the loop.
    int c;
    do
        c = getc(file);
    while (isspace(c));
    return c;
}

// Returns at most 255 characters; "" at the end of the file.
static std::string readWord(FILE *file)
{
    // A longer word is still read to its end and only the surplus is dropped, so the next call
    // starts at the next word.
    std::string word;
    for (int c = skipSpace(file); c != EOF && !isspace(c); c = getc(file))
        if (word.size() < 255)
            word += static_cast<char>(c);
    return word;
}

// Whether a number follows, since a list can end early. A keyword stays in the file.
static bool numberFollows(FILE *file)
{
    // Only the first character is looked at and put back, which ungetc guarantees for one
    // character. The spaces before it are gone, but no reader needs them.
    const int c = skipSpace(file);
    if (c != EOF)
        ungetc(c, file);
    return isdigit(c) || c == '-' || c == '+' || c == '.';
}

static int readCount(FILE *file)
{
    // A missing count gives 0, and the keyword found in its place is left for the caller.
    return numberFollows(file) ? static_cast<int>(strtol(readWord(file).c_str(), nullptr, 10)) : 0;
}

// The number of floats per point in the file. It must not exceed what VN_clusterKeyAllocate
// provides per entry, as the values are copied into the key in one block.
static int valuesOfPoint(VN_ModelType type)
{
    switch (type) {
    case VN_MODELTYPE_MESH:
        return 3;
    case VN_MODELTYPE_PATCH:
        return 4;
    case VN_MODELTYPE_FACE:
    case VN_MODELTYPE_SPLINE:
        return 9;
    default:
        return 0;
    }
}

// Reads the values of one key. Returns none if the file has fewer.
static std::vector<float> readValues(FILE *file, int64_t count)
{
    std::vector<float> values;
    while (static_cast<int64_t>(values.size()) < count && numberFollows(file))
        values.push_back(vn_finite(vn_textToFloat(readWord(file).c_str())));
    // A mesh key of 5 points needs 15 values; if a keyword comes after 14, the whole key counts as
    // missing.
    if (static_cast<int64_t>(values.size()) < count)
        values.clear();
    return values;
}

// Appends a key to `data`. Returns false if the key is incomplete.
static bool vn_clusterKeyAsciiRead(FILE *file, VN_ClusterData *data, int nbPoints, VN_ModelType type)
{
    // The values are read even when there is no data to take them, so that the file position moves
    // past them. The product is formed in 64 bits because the number of points comes from the
    // file.
    const std::vector<float> values = readValues(file, static_cast<int64_t>(nbPoints) * valuesOfPoint(type));
    VN_ClusterKey *key = data && !values.empty() ? VN_clusterKeyAllocate(nbPoints, type) : nullptr;
    if (!key)
        return false;
    memcpy(key->entries, values.data(), values.size() * sizeof(float));

    // While reading, curKey serves as the end of the list, so keys keep the order of the file.
    // attach sets it to the first key afterwards.
    VN_ClusterKey **last = data->curKey ? &data->curKey->next : &data->keys;
    *last = key;
    data->curKey = key;
    ++data->nbKeys;
    return true;
}

// Gives the data to the cluster. Data whose keys have another number of points is dropped, since the evaluation relies
// on that number; the cluster then keeps its former data.
static void attach(kluster *cluster, VN_ClusterData *data, bool fits)
{
    if (data)
        data->curKey = data->keys;
    if (!cluster || !data || !fits) {
        if (cluster)
            vn_printMessage(VN_SEVERITY_ERROR,
                            "ClusterAnimNodeAsciiRead: Error, the keys don't fit the cluster %s",
                            cluster->name);
        VN_clusterDataDispose(&data);
        return;
    }

    if (cluster->anim)
        VN_clusterDataDispose(&cluster->anim);
    cluster->anim = data;
}

static void vn_clusterAnimNodeAsciiRead(FILE *file, __VN_Model *model)
{
    if (!model->clusterAnim) {
        model->clusterAnim = VN_clusterAllocate();
        if (model->clusterAnim)
            model->clusterAnim->active = 1;
    }

    VN_ClusterData *data = VN_clusterDataAllocate();
    kluster *cluster = nullptr;
    int nbPoints = 0;
    int announced = -1;
    // The number of points in the keys so far; -1: no key yet.
    int pointsOfKeys = -1;
    bool fits = true;

    std::string word;
    while ((word = readWord(file)) != "End" && !word.empty()) {
        if (word == "name") {
            cluster = VN_klusterGetByName(model, readWord(file).c_str());
            // The cluster's own number of points is the default, and a numCVs that comes later
            // replaces it.
            if (cluster)
                nbPoints = cluster->nbPoints;
        } else if (word == "numCVs") {
            nbPoints = readCount(file);
        } else if (word == "numKeys") {
            announced = readCount(file);
        } else if (word == "indexes") {
            // The indexes in the file are skipped; the cluster keeps the points it has.
            while (numberFollows(file))
                readWord(file);
        } else if (word == "Cluster_key") {
            // With &= the key is read even if an earlier one didn't fit, so its values aren't
            // taken for keywords.
            fits &= vn_clusterKeyAsciiRead(file, data, nbPoints, model->type);
            // All keys of a node must have the same number of points: 4 and then 5 makes the whole
            // node unfit.
            fits &= pointsOfKeys == -1 || pointsOfKeys == nbPoints;
            pointsOfKeys = nbPoints;
        } else {
            vn_printMessage(VN_SEVERITY_ERROR, "ClusterAnimNodeAsciiRead: Error, unknown token %s",
                            word.c_str());
            break;
        }
    }
    // An empty word means that the file ended before "End". The flag keeps a cut noticed earlier.
    vn_fileWasCut |= word.empty();

    if (data && announced >= 0 && announced != data->nbKeys)
        vn_printMessage(VN_SEVERITY_ERROR, "ClusterAnimNodeAsciiRead: Error, %d keys announced, %d found",
                        announced, data->nbKeys);
    // Keys of 8 points don't go to a cluster of 10. A node without keys has nothing to compare and
    // passes.
    attach(cluster, data, fits && (pointsOfKeys == -1 || (cluster && pointsOfKeys == cluster->nbPoints)));
}

// Returns 1 if the header is right, even if nodes were dropped, and 0 otherwise.
int VN_oclusterAsciiRead(const char *name, __VN_Model *model)
{
    if (!name || !model)
        return 0;
    FILE *file = VN_pipedFiles ? VN_pipe : vn_openToRead((std::string(name) + ".cls").c_str());
    if (!file)
        return 0;

    const bool isClusterFile = readWord(file) == "CLUS";
    if (isClusterFile) {
        readWord(file); // skips the version
        while (readWord(file) == "Cluster_node")
            vn_clusterAnimNodeAsciiRead(file, model);
    } else {
        vn_printMessage(VN_SEVERITY_ERROR, "ClusterAsciiRead: Error file %s is not a cluster file", name);
    }

    // The pipe is shared and stays open for its other readers; only a file opened here is closed.
    if (!VN_pipedFiles)
        fclose(file);
    return isClusterFile;
}
