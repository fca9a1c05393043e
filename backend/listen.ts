import type { Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { serve } from '@hono/node-server'
import { WebSocketServer } from 'ws'

const usualPort = 47_820

type Handler = Parameters<typeof serve>[0]['fetch']

/**
 * Answers on the port asked for, or fails. When none is asked for, it is the one of the last time,
 * so that open pages and links stay good, or else any that is free.
 */
export async function listen(
  handler: Handler,
  { port, host }: { port?: number; host?: string },
  lastPort = usualPort,
) {
  const sockets = new WebSocketServer({ noServer: true, maxPayload: 3_000_000 })
  const attempt = (wanted: number) =>
    new Promise<Server>((done, fail) => {
      const server = serve(
        {
          fetch: handler,
          port: wanted,
          hostname: host ?? '127.0.0.1',
          // A large file over a slow line takes longer than the five minutes that are usual.
          serverOptions: { requestTimeout: 3_600_000 },
          websocket: { server: sockets },
        },
        () => done(server),
      ) as Server
      server.once('error', fail)
    })
  const isTaken = (error: NodeJS.ErrnoException) => error.code === 'EADDRINUSE'
  const server = await attempt(port ?? lastPort).catch((error) => {
    if (!isTaken(error)) throw error
    if (port === undefined) return attempt(0)
    throw new Error(`Port ${port} is taken. Choose another with --port.`, { cause: error })
  })
  return {
    port: (server.address() as AddressInfo).port,
    stop: () =>
      new Promise((closed) => {
        server.close(closed)
        server.closeAllConnections()
        // The server no longer counts these among its own, but would wait for them.
        for (const socket of sockets.clients) socket.terminate()
      }),
  }
}
