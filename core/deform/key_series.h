#pragma once

struct __VN_Elem;
struct fcurve;
struct vn_KeySeriesKind;

// The curves for a series of keys, numbered from 0, of shapes or clusters. One curve leads from key to key: its value
// is a position among the keys, so its values are adapted when a key is added or removed. Each key also has a weight
// curve, in the same order. All curves belong to an element for the series.
struct vn_KeySeries {
    const vn_KeySeriesKind *kind;
    void *owner; // the element's data
    __VN_Elem *elem;
    int index;

    explicit operator bool() const { return elem != nullptr; }
};

vn_KeySeries vn_shapeSeries(struct __VN_Model *model); // elem is null if there is no such element
vn_KeySeries vn_clusterSeries(struct kluster *cluster);

fcurve *vn_seriesCurve(const vn_KeySeries &series);     // null: there is none
fcurve *vn_seriesMakeCurve(const vn_KeySeries &series); // the same, but creates a missing one
fcurve *vn_seriesFirstWeightCurve(const vn_KeySeries &series);
fcurve *vn_seriesNextWeightCurve(const vn_KeySeries &series);
void vn_seriesMakeWeights(const vn_KeySeries &series, int count);      // with value 1; only if there are none
void vn_nameWeight(const __VN_Elem *elem, fcurve *weight, int number); // elem: the element of the series
void vn_seriesRemoveWeight(const vn_KeySeries &series, int key);
enum vn_SeriesCurves : bool { VN_ALL_SERIES_CURVES, VN_ONLY_WEIGHT_CURVES };
void vn_seriesRemoveCurves(const vn_KeySeries &series, bool weightsOnly);

// A new key of a series, before it is added
struct vn_NewKey {
    enum { INSERT, REPLACE, CANCEL } action;
    int key;
    float above; // curve values above this value are increased by 1
    float time;  // seconds
};

// Find where a new key goes; nbKeys: number of existing keys. A key at the same time is replaced. vn_newKeyNow
// uses the current frame, and moves keys that are shown at it to its exact time. With `ask`, it lets the user choose to
// replace, add or cancel
vn_NewKey vn_newKeyAt(const vn_KeySeries &series, int nbKeys, float time);
vn_NewKey vn_newKeyNow(const vn_KeySeries &series, int nbKeys, bool ask);

// Updates the curves after a key was inserted. nbKeys: number of keys without the new one
void vn_seriesInsert(const vn_KeySeries &series, const vn_NewKey &newKey, int nbKeys);

// Updates the curves after a key was removed, except its weight curve. nbKeys: number of keys left
void vn_seriesRemove(const vn_KeySeries &series, int key, int nbKeys);
