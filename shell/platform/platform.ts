/**
 * What the shell expects of the desktop it runs on. Two rooms provide it: `electron/` for installed
 * builds, `chromium/` for places where Electron's runtime can't be had. Nothing else touches either.
 */

export interface Rectangle {
  x: number
  y: number
  width: number
  height: number
}

export interface Identity {
  productName: string
  /** Where everything that this product keeps on the machine lies. */
  userData: string
  appId: string
  /** The scheme that serves the page and receives links. */
  protocol: string
  /** The file of its icon. */
  icon: string
}

export interface AppEvents {
  /** Another start of the same product gave way to this one; these were its arguments. */
  secondInstance(commandLine: readonly string[]): void
  /** macOS hands links over as events, possibly before the platform is ready. */
  openUrl(url: string): void
  allWindowsClosed(): void
  /** The dock icon was clicked. */
  activate(): void
}

export interface WindowOptions {
  title: string
  icon?: string
  backgroundColor: string
  frame: boolean
  titleBarStyle?: 'hidden'
  trafficLightPosition?: { x: number; y: number }
  menuBar: boolean
  width: number
  height: number
  minWidth: number
  minHeight: number
  /** Without a position the platform places the window. */
  x?: number
  y?: number
}

export interface WindowEvents {
  /** The page can be shown for the first time. */
  ready(): void
  /** Moved or resized. */
  boundsChanged(): void
  maximizedChanged(maximized: boolean): void
  closing(): void
  closed(): void
  pageGone(reason: 'clean-exit' | 'crashed'): void
  unresponsive(): void
  responsive(): void
  /** The page wants a new window: true opens one for content that the page writes itself. */
  allowWindow(url: string): boolean
  /** The page wants to leave for an address: false keeps it where it is. */
  allowNavigation(url: string): boolean
}

export interface DesktopWindow {
  /** Place and size when neither maximized nor minimized. */
  bounds(): Rectangle
  isMaximized(): boolean
  isMinimized(): boolean
  isFullScreen(): boolean
  isDestroyed(): boolean
  show(): void
  minimize(): Promise<void>
  maximize(): Promise<void>
  /** Back to the normal size. */
  unmaximize(): Promise<void>
  /** Back from the dock or task bar, and to the front. */
  bringToFront(): void
  /** Closes as the user would: the page may ask to stay. */
  close(): Promise<void>
  /** Closes at once, without asking the page. */
  destroy(): void
  load(url: string): void
  reload(): void
  /** Ends the page's process, even one that no longer answers. */
  crashPage(): void
  send(event: string, payload: unknown): void
}

export interface UpdateNotes {
  version: string
  releaseNotes?: unknown
}

export interface UpdateNotifications {
  'checking-for-update': () => void
  'update-available': (update: UpdateNotes) => void
  'update-not-available': () => void
  'download-progress': (progress: {
    percent: number
    bytesPerSecond: number
    transferred: number
    total: number
  }) => void
  'update-downloaded': (update: UpdateNotes) => void
  error: (error: Error) => void
}

/** Finds, downloads, verifies and installs newer builds. */
export interface UpdateComponent {
  /** Downloads by itself, installs on quit, never goes back to an older build. */
  start(feedUrl: string, notifications: UpdateNotifications): void
  check(): Promise<unknown>
  quitAndInstall(options: { silent: boolean; startAgain: boolean }): void
}

export type MenuItem =
  | 'separator'
  /** A standard action of the platform, with its own label and shortcut. */
  | { role: MenuRole }
  | { label: string; items: MenuItem[] }

export type MenuRole =
  | 'about'
  | 'services'
  | 'hide'
  | 'hideOthers'
  | 'unhide'
  | 'quit'
  | 'close'
  | 'undo'
  | 'redo'
  | 'cut'
  | 'copy'
  | 'paste'
  | 'selectAll'
  | 'reload'
  | 'forceReload'
  | 'toggleDevTools'
  | 'resetZoom'
  | 'zoomIn'
  | 'zoomOut'
  | 'togglefullscreen'
  | 'minimize'
  | 'zoom'
  | 'front'

/** Answers one of the page's calls; a failure rejects the call with its message. */
export type MessageHandler = (payload: unknown) => unknown

export interface Platform {
  os: NodeJS.Platform
  /** An installed build, as opposed to a run from sources. */
  packaged: boolean
  version: string
  /** The folder that holds the built page and the art. */
  root: string
  /** The per-user folder for application data. */
  appData: string
  /** Every window has the system's frame, also one that asks for none. */
  alwaysFrames: boolean

  /** Says who is running; comes before everything else and before `ready`. */
  identify(identity: Identity): void
  /** False when this product already runs for the same user data; that instance is told of the attempt. */
  takeInstanceLock(): Promise<boolean>
  listen(events: AppEvents): void
  handle(message: string, handler: MessageHandler): void
  ready(): Promise<void>

  /** Serves the product's scheme. Without it, addresses of the scheme lead nowhere. */
  servePage(answer: (url: string) => Promise<Response>): Promise<void> | void
  /** Makes the system hand links of the product's scheme to this program, started with these arguments. */
  receiveLinks(developmentArguments: readonly string[]): void
  setMenu(menu: readonly MenuItem[] | null): void
  setPermissions(isAllowed: (permission: string) => boolean): void
  displays(): readonly Rectangle[]
  openWindow(options: WindowOptions, events: WindowEvents): DesktopWindow

  /** Opens an address in the system's browser or mail program. */
  openOutside(url: string): Promise<void>
  /** Opens a file or bundle as a double click would. Answers with the system's complaint, or "". */
  openPath(path: string): Promise<string>
  updates(): UpdateComponent
  /** Asks every window to close, then ends. */
  quit(): void
  /** The same, and starts the program as it is by then. */
  restart(): void
  /** Ends at once. */
  exit(): void
  /** Tells the user why the product can't start, and ends. */
  fail(message: string): void
}
