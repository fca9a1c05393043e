import { parseArgs } from 'node:util'
import { getChosenTargetId, type ResolvedTarget, resolveDesktopTarget } from '../shell/target.ts'

/** What can be said after `npm start --` and `npm run dev --`. */
export function readOptions(): { target: ResolvedTarget; port?: string; help: boolean } {
  const args = process.argv.slice(2)
  const text = { type: 'string' } as const
  const options = { target: text, port: text, help: { type: 'boolean' } } as const
  // As in `--port=8080` or `--port 8080`.
  const { target, port, help } = parseArgs({ args, strict: false, options }).values
  const chosen = target?.toString() || getChosenTargetId(args, process.env) || 'sharewick'
  return {
    target: resolveDesktopTarget(chosen),
    port: readPort(port?.toString()),
    help: help === true,
  }
}

/** npm keeps an option that comes before the "--" for itself. */
function readPort(typed: string | undefined): string | undefined {
  const port = typed ?? process.env.npm_config_port
  if (port !== undefined && !/^\d{1,5}$/.test(port)) {
    throw new Error(`"${port}" is not a port. Write it like --port=8080.`)
  }
  return port
}
