# The build's own certificate authority. Its certificates are worth nothing outside of the build folder, since each build
# makes new keys. Only their owner can read them.
#   authority.crt            what a test trusts
#   signer.crt, signer.key   sign all code of the installation, see sign_program
#   service.crt, service.key for TLS servers on this computer
#   expired.*, stranger.*    the same, but no longer valid, and for a server of another name
set(TEST_AUTHORITY_DIRECTORY ${CMAKE_BINARY_DIR}/authority)

find_program(OPENSSL_COMMAND openssl REQUIRED)
file(MAKE_DIRECTORY ${TEST_AUTHORITY_DIRECTORY})

# The purpose is a section of TestAuthority.cnf.
function(issue_certificate name subject purpose days)
  set(issuer -CA authority.crt -CAkey authority.key)
  set(issuer_files ${TEST_AUTHORITY_DIRECTORY}/authority.crt)
  if(name STREQUAL authority)
    set(issuer -signkey authority.key)
    set(issuer_files)
  endif()
  set(configuration ${CMAKE_SOURCE_DIR}/cmake/TestAuthority.cnf)
  add_custom_command(
    OUTPUT ${TEST_AUTHORITY_DIRECTORY}/${name}.crt ${TEST_AUTHORITY_DIRECTORY}/${name}.key
    COMMAND ${OPENSSL_COMMAND} req -new -newkey ec -pkeyopt ec_paramgen_curve:P-256 -noenc -batch
            -config ${configuration} -subj "/CN=${subject}" -keyout ${name}.key -out ${name}.csr
    COMMAND ${OPENSSL_COMMAND} x509 -req -in ${name}.csr -days ${days} ${issuer}
            -extfile ${configuration} -extensions ${purpose} -out ${name}.crt
    DEPENDS ${configuration} ${issuer_files}
    WORKING_DIRECTORY ${TEST_AUTHORITY_DIRECTORY}
    COMMENT "Issuing the certificate of the build's ${name}"
    VERBATIM)
endfunction()

issue_certificate(authority "Test authority of this build" authority 3650)
issue_certificate(signer "Test signer of this build" signer 3650)
issue_certificate(service "localhost" service 3650)
issue_certificate(expired "localhost" service -1)
issue_certificate(stranger "elsewhere.test" stranger 3650)
add_custom_target(test-authority ALL
                  DEPENDS ${TEST_AUTHORITY_DIRECTORY}/signer.crt ${TEST_AUTHORITY_DIRECTORY}/service.crt
                          ${TEST_AUTHORITY_DIRECTORY}/expired.crt ${TEST_AUTHORITY_DIRECTORY}/stranger.crt)

# Signs a program or a library each time it has been linked. A new key or a new form of the signature links it anew.
function(sign_program target)
  set(signer ${TEST_AUTHORITY_DIRECTORY}/signer)
  add_dependencies(${target} test-authority)
  set_property(TARGET ${target} APPEND PROPERTY LINK_DEPENDS ${signer}.crt ${TOOLS_DIRECTORY}/sign-program)
  add_custom_command(TARGET ${target} POST_BUILD
                     COMMAND sign-program $<TARGET_FILE:${target}> ${signer}.crt ${signer}.key VERBATIM)
endfunction()
