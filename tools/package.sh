# Joins a client, the game's data, a server's certificate and its address into one file. Sourced after tools/steps.sh.

# package_client PROGRAM HOST:PORT CERTIFICATE DATA FILE
package_client() {
    local program=$1 address=$2 certificate=$3 data=$4 file=$5 log=$LOGS/package.log draft
    draft=$(mktemp -d run/package.XXXXXX)
    {
        cp -r "$data" "$draft/data" && mkdir -p "$draft/data/certs" &&
            certificates_of "$certificate" >"$draft/data/certs/server.crt" &&
            printf '%s\n' "QM_SERVER_HOST=$address" "QMPAK_SECRET=$(setting QMPAK_SECRET client.env)" >"$draft/settings" &&
            $BUILD/tools/pack_data "$draft/data" "$draft/pack" &&
            $BUILD/tools/pack_data --client "$program" "$draft/settings" "$draft/pack" "$file"
    } >"$log" 2>&1 || {
        rm -rf "$draft"
        fail "the client could not be packed" "$log"
    }
    rm -rf "$draft"
}
