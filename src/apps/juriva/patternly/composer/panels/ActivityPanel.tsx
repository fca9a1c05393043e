import { History } from '#core/history/History.tsx'
import type { PanelProps } from '../ComposerPanel.tsx'

const words = {
  created: 'made this template',
  updated: 'saved the text',
  changed: 'changed its details',
  version_saved: 'saved a version',
  commented: 'commented',
  approval_requested: 'asked for a review',
  approved: 'approved it',
  rejected: 'rejected it',
  changes_requested: 'asked for changes',
  approval_withdrawn: 'took the request back',
  approval_lapsed: 'ended its approval by other words',
}

export const ActivityPanel = ({ template }: PanelProps) => (
  <History of={{ recordId: template.id }} words={words} />
)
