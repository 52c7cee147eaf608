# The build's own certificate authority. Nothing that it issues is worth anything outside of the build folder: each
# build makes new keys, readable by their owner only.
#   authority.crt            what a test trusts
#   signer.crt, signer.key   sign the programs of the installation, see sign_program
#   service.crt, service.key for TLS servers on this computer
set(TEST_AUTHORITY_DIRECTORY ${CMAKE_BINARY_DIR}/authority)

find_program(OPENSSL_COMMAND openssl REQUIRED)
file(MAKE_DIRECTORY ${TEST_AUTHORITY_DIRECTORY})

function(issue_certificate name subject)
  set(issuer)
  set(issuer_files)
  if(NOT name STREQUAL authority)
    set(issuer -CA authority.crt -CAkey authority.key)
    set(issuer_files ${TEST_AUTHORITY_DIRECTORY}/authority.crt)
  endif()
  add_custom_command(
    OUTPUT ${TEST_AUTHORITY_DIRECTORY}/${name}.crt ${TEST_AUTHORITY_DIRECTORY}/${name}.key
    COMMAND ${OPENSSL_COMMAND} req -x509 -newkey ec -pkeyopt ec_paramgen_curve:P-256 -noenc -days 3650 -batch
            -config ${CMAKE_SOURCE_DIR}/cmake/TestAuthority.cnf -extensions ${name} -subj "/CN=${subject}" ${issuer}
            -keyout ${name}.key -out ${name}.crt
    DEPENDS ${CMAKE_SOURCE_DIR}/cmake/TestAuthority.cnf ${issuer_files}
    WORKING_DIRECTORY ${TEST_AUTHORITY_DIRECTORY}
    COMMENT "Issuing the certificate of the build's ${name}"
    VERBATIM)
endfunction()

issue_certificate(authority "Test authority of this build")
issue_certificate(signer "Test signer of this build")
issue_certificate(service "localhost")
add_custom_target(test-authority ALL DEPENDS ${TEST_AUTHORITY_DIRECTORY}/signer.crt
                                             ${TEST_AUTHORITY_DIRECTORY}/service.crt)

# Signs a program each time it has been linked; a new key or a new form of the signature links it anew.
function(sign_program target)
  set(signer ${TEST_AUTHORITY_DIRECTORY}/signer)
  add_dependencies(${target} test-authority)
  set_property(TARGET ${target} APPEND PROPERTY LINK_DEPENDS ${signer}.crt ${TOOLS_DIRECTORY}/sign-program)
  add_custom_command(TARGET ${target} POST_BUILD
                     COMMAND sign-program $<TARGET_FILE:${target}> ${signer}.crt ${signer}.key VERBATIM)
endfunction()
