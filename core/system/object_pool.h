#pragma once

#include <memory>
#include <mutex>
#include <utility>
#include <vector>

// An object pool for threads: objects that are expensive to make, usually because of their memory, and that pieces of
// work need one at a time. A piece of work gives its object back for the next one, on whatever thread that runs.
template <class Object>
class VN_ObjectPool
{
  public:
    // Holds an object for one piece of work, and gives it back at the end
    class PooledObject
    {
      public:
        explicit PooledObject(VN_ObjectPool &pool) : pool(pool), object(pool.take()) {}
        ~PooledObject() { pool.giveBack(std::move(object)); }
        PooledObject(const PooledObject &) = delete;
        PooledObject &operator=(const PooledObject &) = delete;

        Object &operator*() const { return *object; }
        Object *operator->() const { return object.get(); }

      private:
        VN_ObjectPool &pool;
        std::unique_ptr<Object> object;
    };

  private:
    std::unique_ptr<Object> take()
    {
        {
            const std::lock_guard guard(lock);
            if (!objects.empty()) {
                std::unique_ptr<Object> object = std::move(objects.back());
                objects.pop_back();
                return object;
            }
            objects.reserve(++nbMade); // so that giving back needs no memory
        }
        return std::make_unique<Object>();
    }

    void giveBack(std::unique_ptr<Object> object)
    {
        const std::lock_guard guard(lock);
        objects.push_back(std::move(object));
    }

    std::mutex lock;
    std::vector<std::unique_ptr<Object>> objects;
    size_t nbMade = 0;
};
