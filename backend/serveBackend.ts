import { createBackend } from './backend.ts'
import { projectKey } from './callers.ts'
import type { BackendContext } from './context.ts'
import { readWhereabouts, writeWhereabouts } from './dataFolder.ts'
import { startDueWork } from './due/startDueWork.ts'
import { diskFullMessage, type Engine, isDiskFull } from './engine/engine.ts'
import { copiedFrom, howToUseCopy } from './folderNotes.ts'
import { functionEnv } from './functions/functionEnv.ts'
import { functionsFolder } from './functions/loadFunction.ts'
import { openFunctions } from './functions/openFunctions.ts'
import { introducePage } from './introducePage.ts'
import { listen } from './listen.ts'
import { deliverMail } from './mail/deliverMail.ts'
import { pageRoutes } from './pageRoutes.ts'
import { readSettings } from './settings.ts'
import type { BackendOptions } from './startBackend.ts'

interface Parts {
  engine: Engine
  folder: string | undefined
  options: BackendOptions
  /** Takes how to close each thing that is opened here. */
  open: (() => unknown)[]
}

/** Products that stand alone, by their target; the others are the suite. Mail speaks of them by name. */
const productNames: Record<string, string> = { sharewick: 'Sharewick', fiscora: 'Fiscora' }

/** The settings by which others reach this backend. */
const addresses = ['HOUSE_ADDRESS', 'BACKEND_URL', 'PAGE_URL']

/** Puts the backend together on an open database, and answers requests. */
export async function serveBackend({ engine, folder, options, open }: Parts) {
  const settings = await readSettings(folder, options.env ?? process.env)
  const source = folder && (await copiedFrom(folder))
  // Windows and colleagues look for the real one at its address, and would write into the copy.
  if (source) for (const name of addresses) delete settings[name]
  const before = folder && !source ? await readWhereabouts(folder) : undefined
  const anonKey = await projectKey('anon', settings.SECRET)
  const serviceKey = await projectKey('service_role', settings.SECRET)

  // The address is known once the port is; requests that come that early wait a moment.
  const app = Promise.withResolvers<ReturnType<typeof createBackend>>()
  const { port, stop } = await listen(
    async (request, bindings) => (await app.promise).fetch(request, bindings),
    { port: options.port, host: options.host ?? (settings.HOUSE_ADDRESS && '0.0.0.0') },
    before?.port,
  )
  open.push(stop)
  const local = `http://127.0.0.1:${port}`
  const inHouse = settings.HOUSE_ADDRESS && `http://${settings.HOUSE_ADDRESS}:${port}`
  const url = (settings.BACKEND_URL || inHouse || local).replace(/\/$/, '')

  settings.SUITE_NAME = settings.PRODUCT_NAME || 'Orvane'
  settings.PRODUCT_NAME ||= productNames[options.target ?? '']

  const context: BackendContext = {
    engine,
    url,
    secret: settings.SECRET,
    anonKey,
    serviceKey,
    folder,
    env: (name) => settings[name],
    log: options.log ?? ((message, detail) => console.error(message, detail ?? '')),
    onMailKept: options.onMailKept,
  }
  const functions = openFunctions({
    folder: options.functions ?? functionsFolder,
    env: { ...settings, SECRET: undefined, ...functionEnv(context) },
    sendMail: (mail) => deliverMail(mail, context),
  })
  open.push(() => functions.close())
  context.runFunction = functions.run

  const backend = createBackend(context)
  const publicUrl = settings.PAGE_URL || url
  if (options.page) {
    const { target } = options
    const isNamed = Boolean(settings.BACKEND_URL)
    const told = { url: isNamed ? url : undefined, anonKey, publicUrl, target, isShared: true }
    const introduce = (document: string, path: string) =>
      introducePage(document, path, engine).catch((error) => {
        context.log('A page by link could not be introduced:', error)
        return document
      })
    backend.route('/', pageRoutes(options.page, told, introduce))
  }
  app.resolve(backend)
  if (source) context.log(howToUseCopy(folder, source))
  else open.push(await startDueWork(context, functions.run))
  const { pid } = process
  if (folder) {
    await writeWhereabouts(folder, { url: local, port, pid, anonKey, publicUrl }).catch((error) => {
      // Whoever wants to join finds it at the port of the last time, if that was free.
      if (!isDiskFull(error)) throw error
      context.log(diskFullMessage)
    })
  }
  // Windows on this machine need no network to reach it.
  return { url: settings.BACKEND_URL ? url : local, anonKey, publicUrl, serviceKey }
}
