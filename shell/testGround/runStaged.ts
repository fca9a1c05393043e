/** Runs a staged product as `electron <folder>` does, on the stand-in for its module. */
import { createRequire, registerHooks } from 'node:module'
import { join } from 'node:path'

const electron = new URL('./electron.ts', import.meta.url).href
registerHooks({
  resolve: (name, context, next) =>
    name === 'electron' ? { url: electron, shortCircuit: true } : next(name, context),
})
const folder = process.argv[2] ?? ''
const require = createRequire(join(folder, 'package.json'))
require(join(folder, require('./package.json').main))
