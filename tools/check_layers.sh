#!/usr/bin/env bash
# Fails on an include below src/ that runs against the layers: tools/check_layers.sh build/layers.txt
# The list is written by cmake/layers.cmake: on each line a layer, and then all that it may use.
set -euo pipefail

grep -rnE '^#include "' src | awk -v list="$1" '
    function layer_of(path) {
        while (sub(/\/[^\/]*$/, "", path)) if (path in layers) return path
        return "no layer"
    }
    BEGIN {
        while ((getline < list) > 0) {
            layers[$1] = 1
            for (i = 1; i <= NF; ++i) may[$1, $i] = 1
        }
    }
    {
        split($0, place, ":")
        split($0, quoted, "\"")
        from = layer_of(substr(place[1], length("src/") + 1))
        to = layer_of(quoted[2])
        if ((from, to) in may && quoted[2] !~ /\.\./) next
        printf "%s:%s: %s may not include \"%s\" (%s)\n", place[1], place[2], from, quoted[2], to
        wrong = 1
    }
    END {
        if (wrong) print "Move what both need down into a layer that both may use. CMakeLists.txt names the layers."
        exit wrong
    }'
