// The part of `lab menu --check` that tries the host and its handlers rather than the screens.
#pragma once

namespace Lab
{

bool runMenuHostChecks(); // prints a line for each failure

} // namespace Lab
