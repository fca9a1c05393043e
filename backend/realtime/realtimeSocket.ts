import { upgradeWebSocket } from '@hono/node-server'
import { WebSocket } from 'ws'
import { callerOfToken } from '../callers.ts'
import type { BackendContext } from '../context.ts'
import { writeOlder } from './frames.ts'
import { hubOf } from './hub.ts'

/** A page that takes its messages this much too slowly is cut off; it comes back and reads anew. */
const longestBacklog = 16 * 1024 * 1024
const pingEvery = 30_000

/** The socket of live changes. A server passes sockets on when it is given a WebSocketServer. */
export const realtimeSocket = (context: BackendContext) =>
  upgradeWebSocket(async (c) => {
    const visitor = await callerOfToken(c.req.query('apikey') ?? '', context)
    // What libraries say that have no newer way, and those that say nothing.
    const isOlder = !c.req.query('vsn')?.startsWith('2.')
    let connection: ReturnType<ReturnType<typeof hubOf>['connect']> | undefined
    let timer: ReturnType<typeof setInterval> | undefined

    return {
      onOpen(_event, { raw }) {
        const socket = raw as WebSocket
        connection = hubOf(context).connect(
          {
            send(data) {
              if (socket.readyState !== WebSocket.OPEN) return
              if (socket.bufferedAmount > longestBacklog) socket.terminate()
              else {
                const told = isOlder ? writeOlder(data) : data
                if (told !== undefined) socket.send(told)
              }
            },
            close: (code, reason) => socket.close(code, reason),
          },
          visitor,
        )
        let alive = true
        socket.on('pong', () => {
          alive = true
        })
        timer = setInterval(() => {
          if (!alive) return socket.terminate()
          alive = false
          socket.ping()
          connection?.checkAccess()
        }, pingEvery)
      },
      onMessage({ data }) {
        connection?.receive(typeof data === 'string' ? data : new Uint8Array(data as ArrayBuffer))
      },
      onClose() {
        clearInterval(timer)
        connection?.gone()
      },
    }
  })
