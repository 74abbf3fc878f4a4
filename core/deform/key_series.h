#pragma once

struct __VN_Elem;
struct fcurve;
struct vn_KeySeriesKind;

// The curves of keys that are numbered from 0, as shapes and clusters have them. One curve leads from key to key: its value
// is a place among them, so its values follow when a key comes or goes. And each key has a curve for its weight, in the
// same order. They hang on an element of their own.
struct vn_KeySeries {
    const vn_KeySeriesKind *kind;
    void *owner; // the record of the element
    __VN_Elem *elem;
    int index;

    explicit operator bool() const { return elem != nullptr; }
};

vn_KeySeries vn_shapeSeries(struct __VN_Model *model); // null without such an element
vn_KeySeries vn_clusterSeries(struct kluster *cluster);

fcurve *vn_seriesCurve(const vn_KeySeries &series, bool make); // or null
fcurve *vn_seriesFirstWeight(const vn_KeySeries &series);
fcurve *vn_seriesNextWeight(const vn_KeySeries &series);
void vn_seriesMakeWeights(const vn_KeySeries &series, int count);      // each 1, when there is none at all
void vn_nameWeight(const __VN_Elem *elem, fcurve *weight, int number); // elem: of the series
void vn_seriesRemoveWeight(const vn_KeySeries &series, int key);
void vn_seriesRemoveCurves(const vn_KeySeries &series, bool weightsOnly);

// What a new key does
struct vn_KeyPlace {
    enum { INSERT, REPLACE, CANCEL } action;
    int key;
    float above; // values above this one move up
    float time;  // seconds
};

// Where a key stands already it is replaced; at the current frame, with `ask`, the user says so. nbKeys: so far
vn_KeyPlace vn_seriesPlaceAt(const vn_KeySeries &series, int nbKeys, float time);
vn_KeyPlace vn_seriesPlaceNow(const vn_KeySeries &series, int nbKeys, bool ask);

// For a key that has just been put in there; nbKeys: without it
void vn_seriesInsert(const vn_KeySeries &series, const vn_KeyPlace &place, int nbKeys);

// For a key that has gone, but for its weight; nbKeys: that are left
void vn_seriesRemove(const vn_KeySeries &series, int key, int nbKeys);
