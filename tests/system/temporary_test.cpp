/*
 * Checks that temporary files and folders vanish when removed, when their process was killed and
 * when it ends early. The tests use real child processes: startWorker leaves one running with two
 * entries in the folder, and kill ends it without any cleanup of its own. The next Temporary made
 * in that folder clears up after the dead process, which the tests see by counting entries.
 */
#include "core/system/temporary.h"
#include "tests/folder.h"

#include <errno.h>
#include <gtest/gtest.h>
#include <signal.h>
#include <sys/wait.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>

namespace fs = std::filesystem;

namespace
{

class Temporaries : public FolderTest
{
  protected:
    // Starts a process that makes a temporary file and a folder here and keeps running.
    pid_t startWorker() const
    {
        // The parent blocks on this pipe until the worker has made both entries, so no test counts
        // them too early.
        int ends[2];
        EXPECT_EQ(pipe(ends), 0);
        const pid_t worker = fork();
        if (worker == 0) {
            Temporary file, work;
            const bool made = file.makeFile(folder) && work.makeFolder(folder);
            std::ofstream(work.path() + "/picture") << "half";
            if (made && ::write(ends[1], "!", 1) == 1)
                pause();
            // Leaving by _exit keeps the child from returning into the test that its parent is
            // running.
            _exit(1);
        }
        char ready;
        EXPECT_EQ(read(ends[0], &ready, 1), 1);
        close(ends[0]);
        close(ends[1]);
        return worker;
    }

    // Hides the system's kill inside this class, hence the :: in the body.
    static void kill(pid_t worker)
    {
        ::kill(worker, SIGKILL);
        // Until it is waited for, a killed child keeps its process number and could still pass for
        // a living one.
        waitpid(worker, nullptr, 0);
    }

    // Names that begin with a dot count too, but not the entries . and .. themselves.
    size_t entries() const
    {
        return size_t(std::distance(fs::directory_iterator(folder), fs::directory_iterator()));
    }
};

} // namespace

// Removing the file must keep errno, so that the caller can still report the full disk.
TEST_F(Temporaries, LeaveTheReasonWhenTheyGo)
{
    Temporary file;
    ASSERT_TRUE(file.makeFile(folder));
    errno = ENOSPC;
    file.remove();
    EXPECT_EQ(ENOSPC, errno);
}

TEST_F(Temporaries, OfKilledProcessesGoAndThoseOfLivingOnesStay)
{
    const pid_t killed = startWorker();
    kill(killed);
    const pid_t living = startWorker(); // removes what the killed process left
    ASSERT_EQ(entries(), 2u);
    std::ofstream(folder + "/.newsletter") << "the user's own";

    Temporary own;
    ASSERT_TRUE(own.makeFile(folder));
    // Two entries of the living worker, the user's file and the new one make 4.
    EXPECT_EQ(entries(), 4u);
    own.remove();
    EXPECT_EQ(entries(), 3u);

    kill(living);
}

TEST_F(Temporaries, AreGoneWhenTheProcessEndsAtOnce)
{
    const auto end = [this] {
        Temporary file, work, saved;
        if (!file.makeFile(folder) || !work.makeFolder(folder) || !saved.makeFile(folder))
            _exit(1);
        std::ofstream(work.path() + "/picture") << "half";
        fs::rename(saved.path(), folder + "/whole");
        // After the rename the file belongs to the user under its final name, so the object must
        // give it up before everything is removed.
        saved.release();
        // _exit runs no destructors, so nothing else would remove the other two.
        Temporary::removeAll();
        _exit(0);
    };
    EXPECT_EXIT(end(), testing::ExitedWithCode(0), "");
    EXPECT_EQ(entries(), 1u);
    EXPECT_TRUE(fs::exists(folder + "/whole"));
}
