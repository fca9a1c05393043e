import type { Server } from 'node:http'
import { WebSocket, WebSocketServer } from 'ws'
import { callerOfToken } from '../callers.ts'
import type { BackendContext } from '../context.ts'
import { hubOf } from './hub.ts'

const path = '/realtime/v1/websocket'
const largestMessage = 3 * 1024 * 1024
/** A page that takes its messages this much too slowly is cut off; it comes back and reads anew. */
const longestBacklog = 16 * 1024 * 1024
const pingEvery = 30_000

/** Opens the socket of live changes on a server that already answers requests. Returns how to stop. */
export function attachRealtime(server: Server, context: BackendContext): () => void {
  const hub = hubOf(context)
  const sockets = new WebSocketServer({ noServer: true, maxPayload: largestMessage })
  const alive = new WeakSet<WebSocket>()

  server.on('upgrade', async (request, raw, head) => {
    raw.on('error', () => raw.destroy())
    const url = URL.parse(request.url ?? '', context.url)
    const refuse = (status: string) => raw.end(`HTTP/1.1 ${status}\r\nconnection: close\r\n\r\n`)
    if (url?.pathname !== path) return refuse('404 Not Found')
    const key = url.searchParams.get('apikey') ?? ''
    const visitor = await callerOfToken(key, context).catch(() => undefined)
    if (!visitor) return refuse('401 Unauthorized')

    sockets.handleUpgrade(request, raw, head, (socket) => {
      const connection = hub.connect(
        {
          send(data) {
            if (socket.readyState !== WebSocket.OPEN) return
            if (socket.bufferedAmount > longestBacklog) socket.terminate()
            else socket.send(data)
          },
          close: (code, reason) => socket.close(code, reason),
        },
        visitor,
      )
      alive.add(socket)
      socket.on('pong', () => alive.add(socket))
      socket.on('message', (data: Buffer, isBinary) =>
        connection.receive(isBinary ? data : data.toString()),
      )
      socket.on('close', connection.gone)
      // A broken frame closes the socket, which is all that there is to do about it.
      socket.on('error', () => {})
    })
  })

  const timer = setInterval(() => {
    for (const socket of sockets.clients) {
      if (alive.delete(socket)) socket.ping()
      else socket.terminate()
    }
    hub.expelExpired()
  }, pingEvery)
  timer.unref()

  return () => {
    clearInterval(timer)
    for (const socket of sockets.clients) socket.terminate()
    sockets.close()
  }
}
