import { createServer, type RequestListener, type Server } from 'node:http'

/** The statuses that Node.js returns by default for requests that it can't parse. */
const parseErrorStatuses: Record<string, string> = {
  HPE_HEADER_OVERFLOW: '431 Request Header Fields Too Large',
  HPE_CHUNK_EXTENSIONS_OVERFLOW: '413 Payload Too Large',
  ERR_HTTP_REQUEST_TIMEOUT: '408 Request Timeout',
}
const noSniffHeader = { name: 'X-Content-Type-Options', value: 'nosniff' }

/** Creates a server that adds the header to every response, including errors, so that browsers never guess its type. */
export function createHttpServer(listener: RequestListener): Server {
  // The listener rejects requests without a host itself, and with the header.
  const server = createServer({ requireHostHeader: false }, (request, response) => {
    response.setHeader(noSniffHeader.name, noSniffHeader.value)
    return listener(request, response)
  })
  server.on('checkExpectation', (_, response) => {
    response.writeHead(417, { [noSniffHeader.name]: noSniffHeader.value }).end()
  })
  server.on('clientError', (error: NodeJS.ErrnoException, socket) => {
    if (!socket.writable) return void socket.destroy()
    const status = parseErrorStatuses[error.code ?? ''] ?? '400 Bad Request'
    const headerLines = ['Connection: close', `${noSniffHeader.name}: ${noSniffHeader.value}`]
    socket.end([`HTTP/1.1 ${status}`, ...headerLines, '', ''].join('\r\n'))
  })
  return server
}
