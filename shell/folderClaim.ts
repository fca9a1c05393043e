import { createHash } from 'node:crypto'
import { mkdir, rm, stat } from 'node:fs/promises'
import { connect, createServer, type Server, type Socket } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'

/** Either the folder is ours, and others reach us through the server, or the holder is on the line. */
export type Claim = { server: Server; holder?: undefined } | { server?: undefined; holder: Socket }

/**
 * Gives a folder to one process at a time. The claim ends with the process, however it ends, and the
 * open line to the holder breaks at that moment.
 */
export async function claimFolder(folder: string): Promise<Claim> {
  await mkdir(folder, { recursive: true, mode: 0o700 })
  const address = addressOf(folder)
  for (;;) {
    const server = await listen(address)
    if (server) {
      process.once('exit', () => server.close())
      return { server }
    }
    const holder = await reach(address)
    if (holder) return { holder }
    await clearDeadClaim(address)
  }
}

/** A line to the process that holds the folder, if one does. */
export const reachHolder = (folder: string) => reach(addressOf(folder))

function addressOf(folder: string): string {
  const id = createHash('sha256').update(folder).digest('hex').slice(0, 16)
  if (process.platform === 'win32') return `\\\\.\\pipe\\orvane-${id}`
  const socket = join(folder, 'claim.sock')
  // The system cuts socket addresses off at about a hundred bytes.
  return Buffer.byteLength(socket) < 100 ? socket : join(tmpdir(), `orvane-${id}.sock`)
}

function listen(address: string): Promise<Server | undefined> {
  return new Promise((done, fail) => {
    const server = createServer()
    server.once('listening', () => done(server))
    server.once('error', (error: NodeJS.ErrnoException) =>
      error.code === 'EADDRINUSE' ? done(undefined) : fail(error),
    )
    server.listen(address)
  })
}

function reach(address: string): Promise<Socket | undefined> {
  return new Promise((done) => {
    const socket = connect(address)
    socket.once('connect', () => done(socket)).once('error', () => done(undefined))
  })
}

/**
 * A killed process leaves its socket file behind. One process at a time may remove it, and only after
 * a second look: two that remove it at once would both believe that the folder is theirs.
 */
async function clearDeadClaim(address: string): Promise<void> {
  const guard = `${address}.clearing`
  const isGuard = await mkdir(guard).then(
    () => true,
    () => false,
  )
  await pause(50)
  if (isGuard) {
    const holder = await reach(address)
    holder?.destroy()
    if (!holder) await rm(address, { force: true })
  }
  const age = await stat(guard).then(
    ({ mtimeMs }) => Date.now() - mtimeMs,
    () => 0,
  )
  if (isGuard || age > 5000) await rm(guard, { recursive: true, force: true })
}
