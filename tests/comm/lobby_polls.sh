#!/usr/bin/env bash
# A session in the lobby, with every answer that a service can give, and a lobby that is after passwords for another.
. tools/scripts/needs_networks
exec "$BIN/lab" lobby --polls --brief
