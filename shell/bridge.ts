import type { DesktopBridge } from '#desktop/bridge.ts'

interface Messages {
  /** Sends a request to the main process and resolves with its answer. */
  invoke(message: string, payload?: unknown): Promise<unknown>
  /** Adds a listener for an event of the main process, and returns what removes it. */
  listen(event: string, listener: (payload: unknown) => void): () => void
}

/** The object that a page in the desktop shell finds as `desktopBridge`. */
export function createDesktopBridge({ invoke, listen }: Messages, platform: string): DesktopBridge {
  // The main process answers each message with the type that the bridge declares for it.
  const call = <Answer>(message: string, payload?: unknown) =>
    invoke(message, payload) as Promise<Answer>
  const on =
    <Payload>(event: string) =>
    (listener: (payload: Payload) => void) =>
      listen(event, (payload) => listener(payload as Payload))

  return {
    getVersion: () => call('app:getVersion'),
    getDesktopTarget: () => call('desktop:getTarget'),
    platform,
    minimize: () => call('window:minimize'),
    maximize: () => call('window:maximize'),
    close: () => call('window:close'),
    forceClose: () => call('window:force-close'),
    isMaximized: () => call('window:isMaximized'),
    onMaximizedChange: on('window:maximized-change'),
    hub: {
      catalog: (options) => call('hub:catalog', options),
      installed: (options) => call('hub:installed', options),
      install: (appId) => call('hub:install', { appId }),
      cancel: (appId) => call('hub:cancel', { appId }),
      uninstall: (appId) => call('hub:uninstall', { appId }),
      launch: (appId) => call('hub:launch', { appId }),
      openPage: (url) => call('hub:open-page', { url }),
      onProgress: on('hub:progress'),
    },
    updater: {
      check: () => call('updater:check'),
      quitAndInstall: () => call('updater:quit-and-install'),
      getState: () => call('updater:get-state'),
      onEvent: on('updater:event'),
    },
  }
}
