#!/bin/sh
# The build does this by itself.
exec node "$(dirname "$0")/lib/unpackEspeakData.mjs"
