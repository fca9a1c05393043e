import { createHash } from 'node:crypto'
import { mkdir, rm } from 'node:fs/promises'
import { connect, createServer, type Server, type Socket } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

/** Either the folder is ours, and others reach us through the server, or its holder is on the line. */
export type Claim = { server: Server; holder?: undefined } | { server?: undefined; holder: Socket }

/** Gives a folder to one process at a time; the claim ends with the process, however it ends. */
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
    // A killed process leaves its socket file behind.
    if (process.platform !== 'win32') await rm(address, { force: true })
  }
}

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
