/** What the desktop shell offers its page, as `window.desktopBridge`. A web browser has no such object. */
import type { HubCatalog } from './hub/shared/catalog.ts'

export interface DesktopTargetInfo {
  id: string
  productName: string
  initialRoute: string
  protocol: string
  isDev: boolean
}

export const updaterStates = [
  'idle',
  'checking',
  'available',
  'downloading',
  'downloaded',
  'error',
] as const
export type UpdaterStateName = (typeof updaterStates)[number]

export interface UpdaterState {
  supported: boolean
  version: string
  channel: string
  feed: string
  state: UpdaterStateName
  message?: string
  newVersion?: string
}

export type UpdaterEvent =
  | { type: 'checking-for-update' | 'update-not-available'; payload: Record<string, never> }
  | {
      type: 'update-available' | 'update-downloaded'
      payload: { version?: string; releaseNotes?: string }
    }
  | {
      type: 'download-progress'
      payload: { percent?: number; bytesPerSecond?: number; transferred?: number; total?: number }
    }
  | { type: 'error'; payload: { message?: string } }

/** What the hub knows of an app on this computer. */
export interface InstalledApp {
  version: string | null
  uninstallString?: string
  quietUninstallString?: string
  installLocation?: string
  displayIcon?: string
}

export type HubPhase =
  | 'queued'
  | 'downloading'
  | 'verifying'
  | 'installing'
  | 'done'
  | 'cancelled'
  | 'uninstalling'
  | 'uninstalled'
  | 'error'

export interface HubProgressEvent {
  appId: string
  phase: HubPhase
  percent?: number
  transferred?: number
  total?: number
  message?: string
}

/** Takes a listener and gives back the function that removes exactly that listener. */
type Listen<Payload> = (listener: (payload: Payload) => void) => () => void

interface Refresh {
  forceRefresh?: boolean
}

export interface DesktopBridge {
  getVersion(): Promise<string>
  getDesktopTarget(): Promise<DesktopTargetInfo>
  platform: string
  minimize(): Promise<void>
  maximize(): Promise<void>
  close(): Promise<void>
  forceClose(): Promise<void>
  isMaximized(): Promise<boolean>
  onMaximizedChange: Listen<boolean>
  hub: {
    catalog(options?: Refresh): Promise<HubCatalog>
    installed(options?: Refresh): Promise<Record<string, InstalledApp>>
    install(appId: string): Promise<{ queued: true }>
    cancel(appId: string): Promise<{ cancelled: boolean }>
    uninstall(appId: string): Promise<{ queued: true }>
    launch(appId: string): Promise<{ launched: true }>
    openPage(url: string): Promise<{ opened: true }>
    onProgress: Listen<HubProgressEvent>
  }
  updater: {
    check(): Promise<{ status: 'checking' | 'unsupported' }>
    quitAndInstall(): Promise<void>
    getState(): Promise<UpdaterState>
    onEvent: Listen<UpdaterEvent>
  }
}

declare global {
  interface Window {
    desktopBridge?: DesktopBridge
  }
}

/** Where a backend answers, and where links for people outside lead. */
export interface BackendAddress {
  url: string
  anonKey: string
  publicUrl?: string
}
