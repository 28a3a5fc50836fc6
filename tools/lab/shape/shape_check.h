// `lab shape --check`: partitions and assignments against answers that are found the slow way.
#pragma once

namespace Lab
{

// Needs an entered match. A line each check; false when one fails.
bool checkShapes();

} // namespace Lab
