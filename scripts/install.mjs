// Plain JavaScript for any Node.js from 20 on: it runs before anything is installed.
import { spawn, spawnSync } from 'node:child_process'
import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'

const root = fileURLToPath(new URL('..', import.meta.url))

/** The Node.js that the packages bring along; the project's own code needs it. */
const projectNode = join(
  root,
  'node_modules/node/bin',
  process.platform === 'win32' ? 'node.exe' : 'node',
)

/** Installs the packages unless they are there as the lock file wants them. */
export function ensureInstalled() {
  if (isInstalled()) return
  console.log('Installing packages. This happens once and takes a minute.')
  const args = ['ci', '--no-audit', '--no-fund', '--loglevel=error']
  const options = { cwd: root, stdio: ['ignore', 'inherit', 'pipe'], encoding: 'utf8' }
  // Under "npm start" npm says where it is; its Windows command can't be run without a shell.
  const npm = process.env.npm_execpath
  const { status, stderr } = npm?.endsWith('npm-cli.js')
    ? spawnSync(process.execPath, [npm, ...args], options)
    : spawnSync('npm', args, { ...options, shell: process.platform === 'win32' })
  if (status === 0) return
  console.error(
    `The packages could not be installed: ${reasonIn(stderr ?? '')}\nCheck the connection to your npm registry and that ${root} can be written, then start again.`,
  )
  process.exit(1)
}

function isInstalled() {
  try {
    const read = (path) => JSON.parse(readFileSync(join(root, path), 'utf8')).packages
    const present = read('node_modules/.package-lock.json')
    return (
      existsSync(projectNode) &&
      Object.entries(read('package-lock.json')).every(
        ([path, { version, optional }]) =>
          path === '' || optional || present[path]?.version === version,
      )
    )
  } catch {
    return false
  }
}

/** The line of npm's complaint that tells people most. */
function reasonIn(complaint) {
  const lines = complaint
    .split('\n')
    .map((line) => line.replace(/^npm (error|ERR!) ?/, '').trim())
    .filter((line) => line && !/^(code|errno|syscall|path|A complete log)\b/.test(line))
  return lines[0] ?? 'npm gave no reason.'
}

/** Goes on with a script of this folder on the project's own Node.js, and ends as it ends. */
export function continueWith(script, args = process.argv.slice(2)) {
  const child = spawn(projectNode, [join(root, 'scripts', script), ...args], { stdio: 'inherit' })
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) process.on(signal, () => child.kill(signal))
  // An npm that is killed doesn't tell its script; the script only finds itself with another parent.
  const parent = process.ppid
  setInterval(() => process.ppid === parent || child.kill(), 1000).unref()
  child.on('exit', (code) => process.exit(code ?? 1))
}
