import { type ComponentType, createElement } from 'react'
import type { AppView, ViewGroup } from '#core/frame/appViews.ts'
import { placeGroups } from './places.ts'
import { SectionScreen } from './SectionScreen.tsx'
import { type ListedSection, sections } from './sections.ts'

/** Puts around each screen what all sections have in common. */
function framed({ key, area, view }: ListedSection): AppView {
  const around = (Screen: ComponentType) => () =>
    createElement(SectionScreen, { section: key, area }, createElement(Screen))
  return {
    ...view,
    screen: view.screen && around(view.screen),
    tabs: view.tabs?.map((tab) => ({ ...tab, screen: around(tab.screen) })),
  }
}

const views = sections.map((section) => ({ group: section.group, view: framed(section) }))

const labels = [
  ...new Set([
    ...placeGroups.map(({ label = '' }) => label),
    ...sections.map(({ group }) => group),
  ]),
]

/** What fits beside a window of usual height. */
const manySections = 28

/** The sidebar's groups. A section that is switched off keeps its address, where it offers itself. */
export function sectionGroups(isVisible: (section: string) => boolean): ViewGroup[] {
  const isLong = sections.filter(({ key }) => isVisible(key)).length > manySections
  return labels.map((label) => ({
    label: label || undefined,
    startsFolded: isLong && label !== 'Sales',
    views: views
      .filter(({ group }) => group === label)
      .map(({ view }) => (isVisible(view.key) ? view : { ...view, isUnlisted: true })),
  }))
}
