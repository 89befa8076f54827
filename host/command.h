#pragma once

#include <iosfwd>
#include <string>
#include <vector>

namespace host {

/// The whole program but for its process: answers the exit code (0 done, 1 failed, 2 wrong arguments). On a
/// terminal the progress is one line that renews itself.
int run(const std::vector<std::string>& arguments, std::ostream& out, std::ostream& errors, bool terminal);

} // namespace host
