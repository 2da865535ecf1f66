#!/usr/bin/env bash
# make_certificate.sh FOLDER: a certificate for a server on this machine, server.crt and server.key in FOLDER. It is good
# for ten years, for "localhost" and 127.0.0.1, and only its owner can read the key. Does nothing when both are there.
set -euo pipefail

folder=${1:?usage: make_certificate.sh FOLDER}
[ -s "$folder/server.crt" ] && [ -s "$folder/server.key" ] && exit 0

mkdir -p "$folder"
umask 077
draft=$(mktemp -d "$folder/.new.XXXXXX")
trap 'rm -rf "$draft"' EXIT

# A curve key: the server signs with it at every login, and many come back at once after a restart.
openssl req -x509 -newkey ec -pkeyopt ec_paramgen_curve:prime256v1 -nodes -days 3650 -subj /CN=localhost \
    -addext "subjectAltName=DNS:localhost,IP:127.0.0.1,IP:::1" \
    -keyout "$draft/server.key" -out "$draft/server.crt" 2>"$draft/log" || { cat "$draft/log" >&2; exit 1; }
chmod 644 "$draft/server.crt"
mv "$draft/server.key" "$folder/server.key"
mv "$draft/server.crt" "$folder/server.crt"
