import type { MessageHandler } from '../platform.ts'
import type { Browser } from './browser.ts'
import type { PageCall, ShellMessage } from './pageMessages.ts'

/** Gives the page its bridge, answers its calls and hands it the shell's events. */
export async function hostBridge(
  browser: Browser,
  page: { sessionId: string; targetId: string },
  pageScript: string,
  handlers: ReadonlyMap<string, MessageHandler>,
): Promise<(message: ShellMessage) => void> {
  const { sessionId, targetId } = page
  let executionContextId: unknown

  function deliver(message: ShellMessage): void {
    browser
      .send(
        'Runtime.callFunctionOn',
        {
          functionDeclaration: 'function (message) { desktopReceive(message) }',
          arguments: [{ value: message }],
          executionContextId,
        },
        sessionId,
      )
      // The page that asked may have been replaced meanwhile.
      .catch(() => {})
  }

  browser.on('Runtime.executionContextCreated', ({ context }, session) => {
    const { id, auxData } = context as {
      id: number
      auxData: { frameId: string; isDefault: boolean }
    }
    if (session === sessionId && auxData.isDefault && auxData.frameId === targetId) {
      executionContextId = id
    }
  })
  browser.on('Runtime.bindingCalled', async (call, session) => {
    // Frames inside the page see the binding too, but have no say over the shell.
    if (session !== sessionId || call.executionContextId !== executionContextId) return
    deliver(await answerCall(JSON.parse(String(call.payload)), handlers))
  })
  await browser.send('Runtime.enable', {}, sessionId)
  await browser.send('Runtime.addBinding', { name: 'desktopCall' }, sessionId)
  await browser.send('Page.addScriptToEvaluateOnNewDocument', { source: pageScript }, sessionId)
  return deliver
}

async function answerCall(
  { id, message, payload }: PageCall,
  handlers: ReadonlyMap<string, MessageHandler>,
): Promise<ShellMessage> {
  try {
    const handler = handlers.get(message)
    if (!handler) throw new Error(`No handler registered for "${message}"`)
    return { id, answer: await handler(payload) }
  } catch (error) {
    return { id, error: error instanceof Error ? error.message : String(error) }
  }
}
