import { parseArgs } from 'node:util'
import { startBackend } from './startBackend.ts'

const help = `npm run backend -- [options]

  --port <number>        where to listen; else the port of the last time
  --host <address>       the network address to listen on; else this machine only
  --data <folder>        where everything is kept, or "memory"; else your own data folder
  --migrations <folder>  else supabase/migrations
  --functions <folder>   else supabase/functions
  --page <folder>        a built page to serve as well
  --print-keys           print the address and keys as the first line

Each option is also read from the environment, as BACKEND_PORT and so on.`

const text = { type: 'string' } as const
const flag = { type: 'boolean' } as const

async function main(): Promise<void> {
  const { values } = parseArgs({
    options: {
      port: text,
      host: text,
      data: text,
      migrations: text,
      functions: text,
      page: text,
      'print-keys': flag,
      help: flag,
    },
  })
  if (values.help) return console.log(help)
  const option = (name: 'port' | 'host' | 'data' | 'migrations' | 'functions' | 'page') =>
    values[name] ?? (process.env[`BACKEND_${name.toUpperCase()}`] || undefined)

  const port = option('port')
  if (port !== undefined && !/^\d{1,5}$/.test(port)) throw new Error(`"${port}" is not a port.`)

  const { url, anonKey, serviceKey, close } = await startBackend({
    port: port === undefined ? undefined : Number(port),
    host: option('host'),
    data: option('data'),
    migrations: option('migrations'),
    functions: option('functions'),
    page: option('page'),
  })
  const printKeys = values['print-keys'] || process.env.BACKEND_PRINT_KEYS === 'true'
  console.log(printKeys ? JSON.stringify({ url, anonKey, serviceKey }) : `Ready at ${url}`)

  for (const signal of ['SIGINT', 'SIGTERM'] as const) {
    process.once(signal, () => close().finally(() => process.exit()))
  }
}

main().catch((error) => {
  console.error(error instanceof Error ? error.message : error)
  process.exit(1)
})
