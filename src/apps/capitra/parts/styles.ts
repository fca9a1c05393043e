/*
 * Holds the words and colours in which stages, warmths and activities are shown. `hues` is the
 * palette they share: the tables take an entry of it by spreading or by name, and add a label, a
 * dot or an icon. The style functions look up a stored word and fall back to the muted colours, so
 * that a word without an entry still gets a complete look.
 */
import {
  Banknote,
  Bell,
  Coffee,
  FileSignature,
  FileText,
  Handshake,
  type LucideIcon,
  Mail,
  MailOpen,
  MessageSquare,
  Phone,
  StickyNote,
  UserRoundPlus,
  Users,
  Video,
} from 'lucide-react'
import { stageLabel } from '#lib/fundraising/records.ts'

/** A word with its colour: `color` for the text, `tint` for the ground behind it. */
export interface Look {
  label: string
  color: string
  tint: string
}

/**
 * Stands apart from `hues` because the fallbacks below spread it directly; as it is also an entry
 * there, a change here reaches both.
 */
const muted = { color: 'text-muted-foreground', tint: 'bg-accent' }

// Whole class names, since the style sheet is made of those that it finds.
export const hues = {
  slate: { color: 'text-slate-600 dark:text-slate-400', tint: 'bg-slate-500/10' },
  sky: { color: 'text-sky-800 dark:text-sky-400', tint: 'bg-sky-500/10' },
  blue: { color: 'text-blue-700 dark:text-blue-400', tint: 'bg-blue-500/10' },
  indigo: { color: 'text-indigo-700 dark:text-indigo-400', tint: 'bg-indigo-500/10' },
  violet: { color: 'text-violet-700 dark:text-violet-400', tint: 'bg-violet-500/10' },
  purple: { color: 'text-purple-700 dark:text-purple-400', tint: 'bg-purple-500/10' },
  pink: { color: 'text-pink-700 dark:text-pink-400', tint: 'bg-pink-500/10' },
  rose: { color: 'text-rose-700 dark:text-rose-400', tint: 'bg-rose-500/10' },
  red: { color: 'text-red-700 dark:text-red-400', tint: 'bg-red-500/10' },
  orange: { color: 'text-orange-800 dark:text-orange-400', tint: 'bg-orange-500/10' },
  amber: { color: 'text-amber-800 dark:text-amber-400', tint: 'bg-amber-500/10' },
  green: { color: 'text-green-800 dark:text-green-400', tint: 'bg-green-500/10' },
  emerald: { color: 'text-emerald-800 dark:text-emerald-400', tint: 'bg-emerald-500/10' },
  teal: { color: 'text-teal-800 dark:text-teal-400', tint: 'bg-teal-500/10' },
  cyan: { color: 'text-cyan-800 dark:text-cyan-400', tint: 'bg-cyan-500/10' },
  muted,
} as const

/**
 * Names of hues and not their classes, so that `stageStyle` can put 'muted' in place of a missing
 * one: 'wired' gives green, while 'paused' finds nothing and turns muted. A new stage needs a line
 * here to get a colour.
 */
const stageHues: Record<string, keyof typeof hues> = {
  identified: 'slate',
  researched: 'sky',
  outreach_sent: 'violet',
  first_meeting: 'amber',
  partner_meeting: 'orange',
  due_diligence: 'cyan',
  term_sheet: 'pink',
  committed: 'emerald',
  wired: 'green',
}

/** A stage's words and colours; whatever is no stage is shown as it is. */
export const stageStyle = (stage: string): Look => ({
  label: stageLabel(stage),
  ...hues[stageHues[stage] ?? 'muted'],
})

/**
 * The dot has a class of its own, because `tint` is only a tenth as strong as its colour and meant
 * as a ground behind text.
 */
const warmths: Record<string, Look & { dot: string }> = {
  hot: { label: 'Hot', ...hues.red, dot: 'bg-red-500' },
  warm: { label: 'Warm', ...hues.amber, dot: 'bg-amber-500' },
  cold: { label: 'Cold', ...hues.sky, dot: 'bg-sky-400' },
}

/**
 * A warmth without an entry becomes its own label: 'lukewarm' reads "lukewarm" beside a muted dot.
 */
export const warmthStyle = (warmth: string): Look & { dot: string } =>
  warmths[warmth] ?? { label: warmth, ...muted, dot: 'bg-muted-foreground' }

/** Kinds of activity, in the order in which they are offered. */
export const activityTypes: Record<string, Look & { icon: LucideIcon }> = {
  email_sent: { label: 'Email Sent', icon: Mail, ...hues.blue },
  email_received: { label: 'Email Received', icon: MailOpen, ...hues.emerald },
  call: { label: 'Phone Call', icon: Phone, ...hues.amber },
  video_call: { label: 'Video Call', icon: Video, ...hues.purple },
  meeting: { label: 'In-Person Meeting', icon: Users, ...hues.rose },
  coffee: { label: 'Coffee Meeting', icon: Coffee, ...hues.amber },
  document: { label: 'Document Exchange', icon: FileText, ...hues.emerald },
  message: { label: 'Message', icon: MessageSquare, ...hues.sky },
  intro: { label: 'Introduction', icon: UserRoundPlus, ...hues.violet },
  note: { label: 'Note', icon: StickyNote, ...hues.slate },
  term_sheet_received: { label: 'Term Sheet Received', icon: FileSignature, ...hues.pink },
  commitment: { label: 'Commitment', icon: Handshake, ...hues.green },
  wire_received: { label: 'Wire Received', icon: Banknote, ...hues.emerald },
}

/**
 * There is an icon in either case, so callers can draw it without asking. An unknown type is its
 * own label, underscores included: 'site_visit' reads "site_visit" beside a bell.
 */
export const activityStyle = (type: string): Look & { icon: LucideIcon } =>
  activityTypes[type] ?? { label: type, icon: Bell, ...muted }
