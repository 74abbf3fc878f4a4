#pragma once

#include <string>
#include <vector>

#include "core/channel/setup.h"

struct __VN_Elem;

// Runs the connections of a setup in the current scene. For this, the connections are formulas in the scene's update
// list, and the drivers are elements which the formulas read and drive. Afterwards the scene is unchanged, except for
// the recorded keys.
class LiveConnections
{
  public:
    explicit LiveConnections(_vn_Chns &setup);
    ~LiveConnections(); // restores former values; after keep() only those that got no new ones
    LiveConnections(const LiveConnections &) = delete;

    // Returns false if no connection can run or if they form a cycle, and tells the user. Only selected objects are
    // driven; settings always are
    bool start();
    bool followSelection(); // restarts with the objects that are selected now. Keeps what was recorded
    void pause();           // removes the connections from the scene until resume()
    void resume();
    bool isIdle() const;                                // no connection runs
    bool drivesObjects() const;                         // there is something to record
    std::vector<int> drivers() const;                   // indexes of the drivers that are needed
    std::vector<std::vector<vn_ChnRef>> inputs() const; // channels that each connection reads

    void evaluate(float time); // time: seconds in the scene

    // Each pass records the values of the driven parameters. At its beginning and end, values are taken even if the
    // channels sent none. start: scene time at which the channels' own times began. isDeviceLost: a device was lost;
    // parameters without new values in this pass then keep their former keys. So do parameters whose channels have
    // never sent a value
    void beginPass(float time);
    void record(float time, float start);
    void endPass(float time, bool isDeviceLost);
    void
    recordMoment(float time); // records a pass with only this moment, even if the channels have no new values
    void endPass();           // later passes replace the keys of earlier ones where they overlap

    // Records all passes again with values that came in between the steps. Fresh channels must have their values at
    // `time`. Each pass is ended as usual. At the end, isWhole replaces the first passes, of which there are `passes`,
    // by the refined ones; otherwise the refined passes are dropped
    void refine(float time);
    void endRefining(size_t passes, bool isWhole);

    void keep();                        // turns the passes into keys. Former curves become snapshots
    std::string silentChannels() const; // that never sent a value, as "glove.thumb and 2 more"; "": none

  private:
    struct Sample {
        float time, value;
    };
    struct Live {
        const channel_item_strct *connection;
        __VN_Elem *target;
        const VN_ExpArgNode *parameter; // null: the target is a channel
        int serial;                     // of its relations; -1: not running
        bool isPaused;
        float startValue;
        std::vector<vn_ChnRef> inputs; // channels that the connection reads
        std::vector<std::vector<Sample>> passes;
        bool hasNewValues = false; // in this pass
    };

    bool canRun(const channel_item_strct &connection) const;
    void addDrivers();
    void install(const channel_item_strct &connection);
    void uninstall(Live &live) const;
    bool canResume();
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
