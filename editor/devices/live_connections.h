#pragma once

#include <string>
#include <vector>

#include "core/channel/setup.h"

struct __VN_Elem;

// The connections of a setup at work in the current scene: their formulas are in its update list, and the drivers stand in
// it as elements, which these read and drive. Afterwards the scene is what it was, but for the keys that were kept.
class LiveConnections
{
  public:
    explicit LiveConnections(_vn_Chns &setup);
    ~LiveConnections(); // what has no keys holds its last value, or, unless keep was called, that of the start
    LiveConnections(const LiveConnections &) = delete;

    // False: none can run, or they would make a circle; the user is told. Objects take part when they are selected, settings always
    bool start();
    bool followSelection(); // starts again with other objects. What was recorded stays
    void rest(); // the scene is without them, until they go on
    void goOn();
    bool isIdle() const;              // none runs
    bool drivesObjects() const;       // and so has something to record
    std::vector<int> drivers() const; // places of those that are needed
    std::vector<std::vector<vn_ChnRef>> inputs() const; // that each reads

    void evaluate(float time); // seconds of the scene

    // What the objects have now goes into the keys of this pass, at its begin and end also without new values of the
    // channels. start: when their times began. isAnyLost: whose device said nothing in this pass keeps what it had. So does
    // always what is driven by silent channels alone
    void beginPass(float time);
    void record(float time, float start);
    void endPass(float time, bool isAnyLost);
    void setKeys(float time); // a pass of this moment alone, however old the values of the channels are
    void endPass();           // the next one takes the place of what it overlaps

    // Passes can be done again, with values that came in later. All channels that are fresh have what they had at `time`.
    // Each ends like others. Then, isWhole, they stand for the first ones, of which there are as many; else they are
    // forgotten
    void refine(float time);
    void endRefining(size_t passes, bool isWhole);

    void keep(); // the passes become keys, and the former curves the snapshots of these
    std::string silent() const; // channels without which objects stayed: "glove.thumb and 2 more"; "" none

  private:
    struct Sample {
        float time, value;
    };
    struct Live {
        const channel_item_strct *connection;
        __VN_Elem *target;
        const VN_ExpArgNode *parameter; // null: a channel
        int serial;                     // of its relations; -1: it doesn't run now
        bool rests;
        float startValue;
        std::vector<vn_ChnRef> inputs; // channels that it reads
        std::vector<std::vector<Sample>> passes;
        bool hasSpoken = false; // in this pass
    };

    bool canRun(const channel_item_strct &connection) const;
    void addDrivers();
    void install(const channel_item_strct &connection);
    void uninstall(Live &live) const;
    bool canGoOn();
    static void sample(Live &live, float time);
    const _vn_ChnDof &dof(vn_ChnRef channel) const;
    bool lastTime(const Live &live, float *time) const;
    bool isSilent(const Live &live) const;
    void keep(const Live &live);

    _vn_Chns &setup;
    std::vector<_vn_ChnDrvRef> refs; // data of the drivers' elements
    std::vector<Live> connections;
    bool kept = false;
};
