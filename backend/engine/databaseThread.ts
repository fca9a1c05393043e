import { parentPort, workerData } from 'node:worker_threads'
import { type Database, openDatabase, type Step } from './database.ts'

/** What the engine asks of the thread that holds its database. */
export type Request =
  | { id: number; do: 'run'; steps: Step[] }
  | { id: number; do: 'exec'; sql: string }
  | { id: number; do: 'listen' | 'unlisten'; channel: string }
  | { id: number; do: 'dump' | 'close' }

export type Reply =
  | { id: number; result: unknown }
  | { id: number; error: Record<string, unknown> }
  | { channel: string; payload: string }

if (parentPort) serve(parentPort)

function serve(port: NonNullable<typeof parentPort>) {
  const reply = (message: Reply) => port.postMessage(message)
  const opening = openDatabase(workerData)
  const listening = new Map<string, () => Promise<void>>()

  const answer = async (database: Database, request: Request): Promise<unknown> => {
    switch (request.do) {
      case 'run':
        return database.run(request.steps)
      case 'exec':
        return database.exec(request.sql)
      case 'listen': {
        const { channel } = request
        listening.set(
          channel,
          await database.listen(channel, (payload) => reply({ channel, payload })),
        )
        return undefined
      }
      case 'unlisten':
        await listening.get(request.channel)?.()
        listening.delete(request.channel)
        return undefined
      case 'dump':
        return database.dump()
      case 'close':
        return database.close()
    }
  }

  port.on('message', async (request: Request) => {
    try {
      reply({ id: request.id, result: await answer(await opening, request) })
    } catch (error) {
      // An error crosses the threads as a plain object, or its code and detail would be lost.
      const { message, code, detail, hint } = error as Record<string, unknown>
      reply({ id: request.id, error: { message, code, detail, hint } })
    }
  })
}
