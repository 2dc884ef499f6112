// Speaks https in front of a server that does not, with HTTP/2 like the real services: https_front.mjs PORT CERTIFICATE
// writes the certificate to trust to that file and prints its own port. What the server breaks off, it breaks off.
// Requests carry "X-Connection", which tells the client's connections apart. Ends with the process that started it.
import { execFileSync } from 'node:child_process'
import fs from 'node:fs'
import http from 'node:http'
import http2 from 'node:http2'

const [port, certificate] = process.argv.slice(2)
const ofConnection = /^(:|connection$|keep-alive$|transfer-encoding$|upgrade$)/ // HTTP/2 has none of these
const plain = (headers) => Object.fromEntries(Object.entries(headers).filter(([name]) => !ofConnection.test(name)))

const curve = ['-newkey', 'ec', '-pkeyopt', 'ec_paramgen_curve:P-256', '-nodes', '-keyout', `${certificate}.key`]
const name = ['-subj', '/CN=stand-in', '-addext', 'subjectAltName=IP:127.0.0.1']
execFileSync('openssl', ['req', '-x509', ...curve, ...name, '-out', certificate], { stdio: 'ignore' })

const agent = new http.Agent({ keepAlive: true })
const options = { key: fs.readFileSync(`${certificate}.key`), cert: fs.readFileSync(certificate), allowHTTP1: true }
const server = http2.createSecureServer(options, (request, reply) => {
  if (!request.socket.remotePort) return // the client has gone
  const breakOff = () => (reply.stream ? reply.stream.close(http2.constants.NGHTTP2_INTERNAL_ERROR) : reply.destroy())
  const headers = { ...plain(request.headers), host: request.headers[':authority'] ?? request.headers.host, 'x-connection': request.socket.remotePort }
  const onward = http.request({ agent, port, method: request.method, path: request.url, headers }, (answer) => {
    reply.writeHead(answer.statusCode, plain(answer.headers))
    answer.on('error', breakOff).pipe(reply)
  })
  onward.on('error', breakOff)
  reply.on('close', () => onward.destroy())
  request.pipe(onward)
})
server.listen(0, '127.0.0.1', () => console.log(server.address().port))

const parent = process.ppid
setInterval(() => process.ppid === parent || process.exit(), 500)
