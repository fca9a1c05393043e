/**
 * Runs the embedded backend in a process of its own, where a long query freezes no window. It holds the
 * data folder, tells every visitor where the backend answers, and ends with the shell that started it.
 */
import { startBackend } from '#backend/startBackend.ts'
import { claimFolder } from './folderClaim.ts'

const [data = '', port = '', page = ''] = process.argv.slice(2)

async function host(): Promise<void> {
  const { server } = await claimFolder(data)
  if (!server) process.exit(0)
  const starting = startBackend({ data, port: Number(port), page })
  server.on('connection', async (visitor) => {
    visitor.on('error', () => {})
    const { url, anonKey } = await starting
    visitor.write(`${JSON.stringify({ url, anonKey })}\n`)
  })

  const { stop } = await starting
  const end = () => stop().finally(() => process.exit(0))
  process.once('disconnect', end).once('SIGTERM', end)
  if (!process.connected) await end()
  process.send?.({ ready: true })
}

// A terminal's Ctrl+C reaches every process at once; this one ends when its shell has gone.
process.on('SIGINT', () => {})

host().catch((error: NodeJS.ErrnoException) => {
  const { code, message } = error
  process.send?.({ code, message }, () => process.exit(1))
})
