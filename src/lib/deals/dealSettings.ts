/*
 * Describes what a team can set up for its deals and gives the values that hold until it does.
 * CrmSettings gathers the templates, reminders, playbooks and lists declared here or imported, and
 * usualSettings fills each of its fields. Records refer to others by id only, as a playbook does
 * to its stage, so nothing here ensures that these exist.
 */
import type { EmailTemplate } from './mergeFields.ts'
import type { Goal } from './metrics.ts'
import type { AutomationRule } from './rules.ts'

export interface MailSeries {
  id: string
  name: string
  steps: { subject: string; body: string; delayDays: number }[]
}

/** What a new deal of a kind begins with. */
export interface DealTemplate {
  id: string
  name: string
  title: string
  value: number
  currency: string
  probability: number
  /**
   * Any text, not the Priority of a deal, so it has to be checked or narrowed before it goes into
   * one.
   */
  priority: string
  /** Days from today. */
  closesInDays: number
  notes: string
  labels: string[]
}

/** What is to be done in a stage, and when a deal may leave it. */
export interface StagePlaybook {
  id: string
  stageId: string
  checklist: string[]
  tips: string[]
  exitCriteria: string[]
}

/**
 * The type says which fields matter: inactivityDays for inactivity, closeDateDays with its
 * direction for close_date. The compiler doesn't tie them together, so a reader must expect them
 * to be absent.
 */
export interface SmartReminderRule {
  id: string
  name: string
  enabled: boolean
  type: 'inactivity' | 'close_date'
  inactivityDays?: number
  closeDateDays?: number
  /**
   * Which side of the expected close date the days are counted on: 3 with before is three days
   * ahead of it, 1 with after the day that follows it.
   */
  closeDateDirection?: 'before' | 'after'
  notificationMessage: string
}

/**
 * A field added here also needs a value in usualSettings, or that constant no longer compiles.
 */
export interface CrmSettings {
  dealRotDays: number
  currency: string
  winReasons: string[]
  lossReasons: string[]
  goals: Goal[]
  emailTemplates: EmailTemplate[]
  automations: AutomationRule[]
  smartReminders: SmartReminderRule[]
  followUpSequences: MailSeries[]
  customTemplates: DealTemplate[]
  playbooks: StagePlaybook[]
}

/** What holds until somebody chooses, for the page and the database alike. */
export const usualSettings: CrmSettings = {
  dealRotDays: 14,
  currency: 'USD',
  winReasons: [
    'Best value proposition',
    'Strong relationship',
    'Superior product fit',
    'Competitive pricing',
    'Fast implementation',
  ],
  lossReasons: [
    'Price too high',
    'Went with competitor',
    'Budget cut / no budget',
    'Timing not right',
    'Requirements changed',
    'No decision made',
    'Champion left company',
  ],
  goals: [],
  emailTemplates: [],
  automations: [],
  smartReminders: [
    {
      id: 'rem-inactivity-7',
      name: '7-Day Inactivity Alert',
      enabled: true,
      type: 'inactivity',
      inactivityDays: 7,
      notificationMessage: 'No activity for 7 days — follow up!',
    },
    {
      id: 'rem-close-3',
      name: '3 Days Before Close',
      enabled: true,
      type: 'close_date',
      closeDateDays: 3,
      closeDateDirection: 'before',
      notificationMessage: 'Deal closing in 3 days!',
    },
    {
      id: 'rem-overdue',
      name: 'Overdue Deal Alert',
      enabled: true,
      type: 'close_date',
      closeDateDays: 1,
      closeDateDirection: 'after',
      notificationMessage: 'Deal is past expected close date!',
    },
  ],
  followUpSequences: [],
  customTemplates: [],
  playbooks: [],
}
