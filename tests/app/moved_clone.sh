#!/usr/bin/env bash
# The build goes on after the clone has been renamed, and what was built isn't thrown away where the clone is only
# reached by another path.
set -euo pipefail
folder=$(mktemp -d)
trap 'rm -rf "$folder"' EXIT
mkdir -p "$folder/before/tools"
cp -r tools/scripts "$folder/before/tools"
cat > "$folder/before/CMakeLists.txt" <<'END'
cmake_minimum_required(VERSION 3.25)
project(moved LANGUAGES NONE)
add_custom_command(OUTPUT made COMMAND ${CMAKE_COMMAND} -E touch made)
add_custom_target(program DEPENDS made)
END

"$folder/before/tools/scripts/build" build "" program
touch "$folder/before/build/CMakeFiles/kept"
ln -s before "$folder/link"
"$folder/link/tools/scripts/build" build "" program
[ -e "$folder/before/build/CMakeFiles/kept" ] || { echo "built anew because of a symbolic link"; exit 1; }

mv "$folder/before" "$folder/after"
"$folder/after/tools/scripts/build" build "" program
