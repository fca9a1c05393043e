/*
 * Shows one of two views of a template's past, chosen with a segmented control: its log of events,
 * or who worked on it together. The choice is local state that starts at the log, and only the
 * chosen view is mounted.
 */
import { useMemo, useState } from 'react'
import { History } from '#core/history/History.tsx'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import type { PanelProps } from '../ComposerPanel.tsx'
import { TemplateSessionActivityPanel } from './TemplateSessionActivityPanel.tsx'

/**
 * Phrases for the log, handed to History and keyed by the kind of event. Each continues a sentence
 * about whoever acted.
 */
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
  published: 'let it in',
  publishing_refused: 'didn’t let it in',
  publishing_ended: 'took it off',
}

/** What became of the template, and who worked on it together. */
export function ActivityPanel({ template, text }: PanelProps) {
  const [shown, setShown] = useState<'log' | 'session'>('log')
  // Section titles by id, for the session view. An empty title counts as missing too, hence || and
  // not ??.
  const titles = useMemo(
    () => new Map(text.sections.map(({ id, title }) => [id, title || 'Untitled section'])),
    [text.sections],
  )
  return (
    <>
      <SegmentedControl
        label="Show"
        value={shown}
        onValueChange={setShown}
        options={[
          { value: 'log', label: 'Log' },
          { value: 'session', label: 'Who was here' },
        ]}
      />
      {shown === 'log' ? (
        <History of={{ recordId: template.id }} words={words} />
      ) : (
        <TemplateSessionActivityPanel templateId={template.id} titles={titles} />
      )}
    </>
  )
}
