import { defaultChannelOf, type HubCatalogApp, type HubInstaller } from './catalog.ts'

/** A 32-bit process runs on a computer that takes x64 installers. */
const wantedArch = (arch: string) => (arch === 'arm64' ? 'arm64' : 'x64')

export function selectWindowsInstaller(
  app: HubCatalogApp,
  arch: string,
  channel = 'stable',
): HubInstaller | undefined {
  const published = app.channels[channel] ?? app.channels[defaultChannelOf(app)]
  const installers = published?.platforms.win?.installers ?? []
  const wanted = wantedArch(arch)
  return (
    installers.find((installer) => installer.arch === wanted) ??
    // Windows on ARM runs x64 programs, but not the other way round.
    (wanted === 'arm64' ? installers.find((installer) => installer.arch === 'x64') : undefined)
  )
}

export function selectMacInstaller(app: HubCatalogApp, arch: string): HubInstaller | undefined {
  const images = (app.channels[defaultChannelOf(app)]?.platforms.mac?.installers ?? []).filter(
    (installer) => /\.dmg$/i.test(installer.url),
  )
  return images.find((installer) => installer.arch === wantedArch(arch)) ?? images[0]
}
