#pragma once

#include <stddef.h>
#include <stdint.h>

#include <vector>

#include "core/system/errors.h"
#include "core/system/status.h"

// Sorts tasks depth first, so that each comes after all that it needs. It doesn't know what the tasks are.
//
// A task is a row of steps: other tasks that it needs, with parts of its own work between them. A task that needs
// itself is a cycle, which ends the sort.

enum vn_StepTrait {
    VN_UNLESS_CYCLE = 1 << 0,  // the need is dropped if it closes a cycle
    VN_BEGUN_WILL_DO = 1 << 1, // it is enough if the task is in progress
    VN_MAY_LEAD_BACK = 1 << 2, // the task may also need tasks that are in progress
    VN_ONLY_ORDER = 1 << 3,    // the task isn't read
    VN_SAME_LEVEL = 1 << 4,    // doesn't count as a level, of which there may be a hundred
    VN_OWN_WORK = 1 << 5       // no need, but a part of the task's own work
};

template <class Task>
struct vn_Step {
    Task task;
    int traits = 0; // vn_StepTrait
    int work = 0;   // for VN_OWN_WORK: any number
};

// What the sort asks of Graph:
//     Task                               a small value; its int16_t &mark() is 0 before and after the sort
//     void listSteps(task, steps)        appends the steps of a task, when its visit begins
//     void eachNeed(task, reach)         calls reach(other) for all that a task needs, to find cycles beforehand
//     void read(int visit, other)        a task reads another one; visits are counted from 0
//     bool work(int visit, task, work)   does a part of a task's own work; false ends the sort
template <class Graph>
class vn_DepthFirst
{
  public:
    using Task = typename Graph::Task;

    explicit vn_DepthFirst(Graph &tasks) : graph(tasks) {}
    ~vn_DepthFirst()
    {
        for (const Task &task : visited)
            task.mark() = NOT_VISITED;
    }
    vn_DepthFirst(const vn_DepthFirst &) = delete;

    // Visits a task after all that it needs, unless it was visited before. Returns false for a cycle
    bool visit(const Task &task)
    {
        if (task.mark() == NOT_VISITED)
            begin(task, /*depth=*/1, /*mayLeadBack=*/false);
        bool sound = true;
        while (!open.empty()) {
            Visit &last = open.back();
            if (sound && last.next < steps.size()) {
                sound = runStep(last, vn_Step<Task>(steps[last.next++]));
                continue;
            }
            visited[last.number].mark() = DONE;
            steps.resize(last.first);
            open.pop_back();
        }
        return sound;
    }

  private:
    enum Mark { NOT_VISITED, IN_PROGRESS, DONE, REACHED }; // REACHED: only during a search for a way back
    static constexpr int DEEPEST = 100;

    // On a stack of their own, since hierarchies may be thousands of levels deep. So are their steps, those of the last
    // visit at the end.
    struct Visit {
        int number, depth;
        bool mayLeadBack;
        size_t first, next; // in `steps`
    };

    void begin(const Task &task, int depth, bool mayLeadBack)
    {
        task.mark() = IN_PROGRESS;
        open.push_back({int(visited.size()), depth, mayLeadBack, steps.size(), steps.size()});
        visited.push_back(task);
        graph.listSteps(task, steps);
    }

    bool runStep(const Visit &visit, const vn_Step<Task> &step)
    {
        const auto &[task, traits, work] = step;
        if (traits & VN_OWN_WORK)
            return graph.work(visit.number, task, work);
        if ((traits & VN_UNLESS_CYCLE) && leadsBack(task))
            return true;
        if (!(traits & VN_ONLY_ORDER))
            graph.read(visit.number, task);
        if (task.mark() == IN_PROGRESS)
            return visit.mayLeadBack || (traits & (VN_BEGUN_WILL_DO | VN_UNLESS_CYCLE));
        if (task.mark() == DONE)
            return true;

        const int depth = visit.depth + !(traits & VN_SAME_LEVEL);
        if (depth > DEEPEST) {
            vn_printMessage(VN_SEVERITY_WARNING, "TopoSort: help! level > 100...");
            return false;
        }
        begin(task, depth, visit.mayLeadBack || (traits & VN_MAY_LEAD_BACK));
        return true;
    }

    // Whether a task that wasn't visited depends on one in progress
    bool leadsBack(const Task &task)
    {
        std::vector<Task> reached;
        bool found = false;
        const auto reach = [&](const Task &next) {
            found |= next.mark() == IN_PROGRESS;
            if (next.mark() == NOT_VISITED) {
                next.mark() = REACHED;
                reached.push_back(next);
            }
        };
        if (task.mark() == NOT_VISITED)
            reach(task);
        for (size_t i = 0; i < reached.size() && !found; ++i)
            graph.eachNeed(Task(reached[i]), reach);
        for (const Task &each : reached)
            each.mark() = NOT_VISITED;
        return found;
    }

    Graph &graph;
    std::vector<Task> visited;
    std::vector<Visit> open;
    std::vector<vn_Step<Task>> steps;
};
