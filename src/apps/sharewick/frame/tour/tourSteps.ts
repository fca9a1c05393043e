export interface TourStep {
  /** What it points at, by its `data-tour`; the first of them that is on screen. */
  anchors: readonly string[]
  title: string
  text: string
}

export const tourSteps: readonly TourStep[] = [
  {
    anchors: ['company'],
    title: 'Your company',
    text: 'Everything on screen belongs to this company. Open the list to switch, add another one, or join a workspace that invited you.',
  },
  {
    anchors: ['sections', 'tab-bar'],
    title: 'One place for each question',
    text: 'Who owns what, what was granted, what comes next. The keys 1 to 9 jump straight to the views you use most.',
  },
  {
    anchors: ['search'],
    title: 'Find anything',
    text: 'Search for a view, a setting or something to do, wherever you are.',
  },
  {
    anchors: ['notices'],
    title: 'What needs you',
    text: 'Notices from all companies of this workspace arrive here.',
  },
  {
    anchors: ['settings', 'tab-settings'],
    title: 'Made to fit',
    text: 'Set the region, choose the modules that you use, and decide who sees what.',
  },
]
