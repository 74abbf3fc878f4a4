#pragma once

#include <memory>
#include <mutex>
#include <utility>
#include <vector>

// An object pool for threads: things that pieces of work need for a while, each one at a time, and that are dear to
// make, memory that has grown most of all. One piece leaves them to the next, on whatever thread.
template <class Thing>
class VN_ObjectPool
{
  public:
    // In the hands of one piece, and back among the spares afterwards
    class Lent
    {
      public:
        explicit Lent(VN_ObjectPool &spares) : spares(spares), thing(spares.take()) {}
        ~Lent() { spares.giveBack(std::move(thing)); }
        Lent(const Lent &) = delete;
        Lent &operator=(const Lent &) = delete;

        Thing &operator*() const { return *thing; }
        Thing *operator->() const { return thing.get(); }

      private:
        VN_ObjectPool &spares;
        std::unique_ptr<Thing> thing;
    };

  private:
    std::unique_ptr<Thing> take()
    {
        {
            const std::lock_guard guard(lock);
            if (!things.empty()) {
                std::unique_ptr<Thing> thing = std::move(things.back());
                things.pop_back();
                return thing;
            }
            things.reserve(++nbMade); // giving back mustn't need memory
        }
        return std::make_unique<Thing>();
    }

    void giveBack(std::unique_ptr<Thing> thing)
    {
        const std::lock_guard guard(lock);
        things.push_back(std::move(thing));
    }

    std::mutex lock;
    std::vector<std::unique_ptr<Thing>> things;
    size_t nbMade = 0;
};
