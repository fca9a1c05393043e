/** The maker's published list of desktop apps, as the release server serves it. */
export interface HubCatalog {
  apps: HubCatalogApp[]
  [further: string]: unknown
}

export interface HubCatalogApp {
  id: string
  /** Also the name of the installed program and, on Windows, of its entry in the list of programs. */
  productName: string
  registryNames?: string[]
  /** Absent means "available"; any other value blocks installing. */
  status?: string
  installerType?: string
  defaultChannel?: string
  channels: Record<string, HubChannel>
}

export interface HubChannel {
  version: string
  platforms: { win?: HubInstallers; mac?: HubInstallers }
}

interface HubInstallers {
  installers: HubInstaller[]
}

export interface HubInstaller {
  arch: string
  url: string
  sha512: string
  size: number
}

export const isAvailable = (app: HubCatalogApp): boolean =>
  app.status === undefined || app.status === 'available'

/** The channel that the hub installs an app from. */
export const defaultChannelOf = (app: HubCatalogApp): string => app.defaultChannel ?? 'stable'

/** The version that the hub would install. */
export const publishedVersion = (app: HubCatalogApp): string | undefined =>
  app.channels[defaultChannelOf(app)]?.version
