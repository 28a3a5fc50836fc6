#!/usr/bin/env bash
# Every compressed type plays real clips within its error limit, and blended cycles stay in step.
exec "$BIN/lab" channels --check
