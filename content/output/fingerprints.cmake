# Writes a C++ file with a fingerprint for each folder of this part of the house, and the text of the skills:
#   cmake -D CONTENT=<this folder's parent> -D CODE=<src> -D OUT=<file> -P fingerprints.cmake
# A folder's fingerprint covers its own files and those of every folder whose headers it includes, however deep.
cmake_minimum_required(VERSION 3.22)
file(GLOB folders RELATIVE ${CONTENT} ${CONTENT}/*)
set(table "")
foreach(start ${folders})
  if(NOT IS_DIRECTORY ${CONTENT}/${start})
    continue()
  endif()
  set(open ${start})
  set(seen "")
  set(sums "")
  while(open)
    list(POP_FRONT open folder)
    list(APPEND seen ${folder})
    set(root ${CONTENT})
    if(NOT IS_DIRECTORY ${CONTENT}/${folder})
      set(root ${CODE})
    endif()
    file(GLOB files LIST_DIRECTORIES false ${root}/${folder}/*)
    foreach(file ${files})
      get_property(sum GLOBAL PROPERTY "sum ${file}")
      if(NOT sum)
        file(SHA256 ${file} sum)
        file(STRINGS ${file} lines REGEX "^#include \"[a-z_]+/")
        string(REGEX MATCHALL "\"[a-z_]+/" includes "${lines}")
        string(REGEX REPLACE "[\"/]" "" includes "${includes}")
        list(REMOVE_DUPLICATES includes)
        set_property(GLOBAL PROPERTY "sum ${file}" ${sum})
        set_property(GLOBAL PROPERTY "includes ${file}" "${includes}")
      endif()
      list(APPEND sums ${sum})
      get_property(includes GLOBAL PROPERTY "includes ${file}")
      foreach(next ${includes})
        if(NOT next IN_LIST seen AND NOT next IN_LIST open)
          list(APPEND open ${next})
        endif()
      endforeach()
    endforeach()
  endwhile()
  string(SHA256 sum "${sums}")
  string(SUBSTRING ${sum} 0 16 sum)
  string(APPEND table "    {\"${start}\", \"${sum}\"},\n")
endforeach()
file(READ ${CONTENT}/skills/skills.txt skills)
file(CONFIGURE OUTPUT ${OUT} @ONLY CONTENT [=[// Written while building; fingerprints.cmake says how.
#include <map>
#include <string_view>

#include "output/fingerprints.h"
#include "skills/skills.h"

const std::map<std::string_view, std::string_view> output::FINGERPRINTS{
@table@};

const std::string_view SKILLS = R"skills(@skills@)skills";
]=])
