import {
  ChartNoAxesColumn,
  FileSignature,
  LayoutTemplate,
  MessageSquare,
  PenLine,
  Sparkles,
  Stamp,
  UsersRound,
  Variable,
} from 'lucide-react'

/** The panels of the sidebar, in the order of its tabs. One shows once a folder of `panels/` brings it. */
export const sidebarPanelGroups = [
  {
    label: 'Create',
    panels: [
      { id: 'fields', label: 'Fields', icon: PenLine },
      { id: 'ai', label: 'AI Writing', icon: Sparkles },
      { id: 'templates', label: 'Templates', icon: LayoutTemplate },
    ],
  },
  {
    label: 'Review',
    panels: [
      { id: 'comments', label: 'Comments', icon: MessageSquare },
      { id: 'variables', label: 'Variables', icon: Variable },
      { id: 'analytics', label: 'Analytics', icon: ChartNoAxesColumn },
    ],
  },
  {
    label: 'Sign',
    panels: [
      { id: 'signatures', label: 'Signatures', icon: FileSignature },
      { id: 'approvals', label: 'Approvals', icon: Stamp },
      { id: 'recipients', label: 'Recipients', icon: UsersRound },
    ],
  },
] as const

export type SidebarPanelId = (typeof sidebarPanelGroups)[number]['panels'][number]['id']

/** What opens beside the page, in the order in which several stand there. */
export const sideOverlays = [
  'outlineOpen',
  'conditionalOpen',
  'versionHistoryOpen',
  'tocOpen',
  'contentLibraryOpen',
  'auditTrailOpen',
  'writingCheckOpen',
] as const

/** What opens over the page. */
export const overOverlays = [
  'findReplaceOpen',
  'shareDialogOpen',
  'recipientsOpen',
  'brandingOpen',
  'pricingOpen',
  'sendDialogOpen',
  'shortcutsOpen',
] as const

/** What also opens over the list of documents, where none is open. */
export const everywhereOverlays = ['templateLibraryOpen', 'aiGenerateOpen'] as const
