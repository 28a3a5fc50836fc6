// lab movie --check: scripts, and what they must work out.
#pragma once

namespace Lab
{

bool checkMovieScripts(); // prints each case that fails

} // namespace Lab
