/*
 * Holds the words and colours for signals, risk levels and review states, keyed by the values
 * stored in the database, for the proctoring list, dialog and charts to share.
 */
import type { Tone } from '#core/ui/Badge.tsx'

/** Facts that the candidate's page notes. What they mean, people say. */
export const signalKinds: Record<string, string> = {
  tab_switch: 'Left the page',
  copy_paste: 'Copied or pasted',
  right_click: 'Right button',
  fullscreen_exit: 'Left the full screen',
  device_switch: 'Another device',
}

/**
 * Listed from mild to grave, the order in which the dialog's choice and the pie chart go through
 * them.
 */
export const riskLevels = {
  low: { label: 'Low', color: '#10b981' },
  medium: { label: 'Medium', color: '#f59e0b' },
  high: { label: 'High', color: '#f97316' },
  critical: { label: 'Critical', color: '#ef4444' },
}

/**
 * "pending" is the state before any judgement; the dialog offers the other three.
 */
export const reviewStatuses: Record<string, { label: string; tone: Tone }> = {
  pending: { label: 'Pending', tone: 'warning' },
  reviewed: { label: 'Reviewed', tone: 'primary' },
  dismissed: { label: 'Dismissed', tone: 'neutral' },
  confirmed: { label: 'Confirmed', tone: 'destructive' },
}
