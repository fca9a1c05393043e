import { matchPath } from 'react-router'
import type { OutsidePage } from '#core/outside/outsidePages.ts'

/** Apart from the registry of apps, whose icons and words a visitor by link should not wait for. */
const modules = import.meta.glob<OutsidePage[]>(['./apps/*/outside.ts', './apps/*/*/outside.ts'], {
  eager: true,
  import: 'default',
})

export const outsidePages: readonly OutsidePage[] = Object.values(modules).flat()

export const findOutsidePage = (path: string): OutsidePage | undefined =>
  outsidePages.find((page) => matchPath(page.path, path))
