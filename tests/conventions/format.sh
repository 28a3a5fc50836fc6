#!/usr/bin/env bash
# Every source file is laid out by .clang-format:  clang-format -i FILE
# Each version lays out some lines differently. That of Debian 12 decides, and with any other one nothing is checked.
set -euo pipefail
if ! clang-format --version | grep -q "version 14\."; then
    echo "Skipped: this is not clang-format 14."
    exit 77
fi
find src server tools tests benchmarks -name '*.cpp' -o -name '*.h' | xargs -P "$(nproc)" -n 40 clang-format --dry-run --Werror
