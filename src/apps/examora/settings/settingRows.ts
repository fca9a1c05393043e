/*
 * Describes every setting as data: which field it changes, how it is worded and what input it
 * takes. The panels look up the rows of a tab here and draw one control for each, so a setting of
 * a known kind can be added without touching them. The limits in range serve both the input field
 * and the clamping before a number is saved.
 */
import type { AssessmentSettings } from '#lib/assessments/assessmentSettings.ts'

/**
 * These names index the rows below and the panels in settingPanels, and settings.ts picks its
 * screens by them.
 */
export type SettingTab = 'general' | 'branding' | 'anti-cheat' | 'email' | 'retention'

export interface SettingRow {
  /**
   * Has to be a field of the stored settings, so a misspelt name doesn't compile. It also serves
   * as the React key, which means that a name may appear once per tab.
   */
  name: keyof AssessmentSettings
  /**
   * Besides standing beside the control, it is handed to the color button as its label.
   */
  label: string
  /**
   * Shown as the help text of the field.
   */
  description: string
  /** A switch for what is on or off, and a line of text for other words, unless told otherwise. */
  kind?: 'long' | 'color' | 'logo' | 'none'
  /** For numbers: from, to, and what they count. */
  range?: readonly [from: number, to: number, unit: string]
  /**
   * Turns the control into a select. The value of the chosen entry is saved as it stands here, as
   * a string, so it must be one the setting accepts.
   */
  choices?: readonly { value: string; label: string }[]
}

/**
 * Rows appear in the order written here. One with neither kind, range nor choices gets a switch if
 * its current value is a boolean, otherwise a line of text; tabDetection and companyName are such
 * rows. A range makes a number field whose unit stands beside it, and its ends are inclusive: 10
 * typed for retentionDays is saved as 30, and 5000 as 3650. The kind "none" shows a badge instead
 * of a control, so webcamProctoring can't be changed from the panel.
 */
export const settingRows: Record<SettingTab, readonly SettingRow[]> = {
  general: [
    {
      name: 'defaultTimeLimit',
      label: 'Time limit',
      description: 'What a new assessment with a limit of its own begins with',
      range: [1, 1440, 'min'],
    },
    {
      name: 'defaultPassingScore',
      label: 'Pass mark',
      description: 'For new tests and assessments',
      range: [0, 100, '%'],
    },
    {
      name: 'scoringMethod',
      label: 'Scoring',
      description: 'How several tests come to one result. Holds for whoever begins from now on',
      choices: [
        { value: 'percentage', label: 'Tests by their weights' },
        { value: 'points', label: 'All points alike' },
      ],
    },
    {
      name: 'randomizeQuestions',
      label: 'Random order',
      description: 'New tests give each candidate their questions in another order',
    },
    {
      name: 'showResultsToCandidate',
      label: 'Show results to candidates',
      description: 'On the page of their link, once everything is graded',
    },
    {
      name: 'autoCloseAfterDays',
      label: 'Invitations end after',
      description: 'Unless whoever invites chooses another day',
      range: [1, 365, 'days'],
    },
  ],
  branding: [
    {
      name: 'companyName',
      label: 'Company name',
      description: 'Candidates read this. Without one it is the workspace’s own name',
    },
    {
      name: 'accentColor',
      label: 'Accent color',
      description: 'Beside your name on the candidate’s page, and of buttons in letters',
      kind: 'color',
    },
    {
      name: 'logo',
      label: 'Logo',
      description: 'A PNG, JPG or WebP file',
      kind: 'logo',
    },
    {
      name: 'showLogo',
      label: 'Show the logo',
      description: 'Beside your name on the candidate’s page',
    },
    {
      name: 'customWelcome',
      label: 'Welcome',
      description: 'Above the button with which candidates begin',
      kind: 'long',
    },
  ],
  'anti-cheat': [
    {
      name: 'tabDetection',
      label: 'Leaving the page',
      description: 'Notes when and for how long. It ends no test',
    },
    {
      name: 'copyPasteBlock',
      label: 'Block copy and paste',
      description: 'Switched off on the candidate’s page, and noted when tried',
    },
    {
      name: 'rightClickBlock',
      label: 'Block the right button',
      description: 'No menus on the candidate’s page',
    },
    {
      name: 'fullscreenEnforce',
      label: 'Full screen',
      description: 'Asked for at the beginning. Leaving it is noted',
    },
    {
      name: 'browserFingerprint',
      label: 'Change of device',
      description: 'Notes the kind of browser and device. People may go on at another one',
    },
    {
      name: 'webcamProctoring',
      label: 'Camera',
      description: 'Nothing watches candidates by their cameras',
      kind: 'none',
    },
  ],
  email: [
    {
      name: 'senderName',
      label: 'Sender',
      description: 'Without one it is the workspace’s own name',
    },
    {
      name: 'replyTo',
      label: 'Answers go to',
      description: 'Without an address, to whoever invited',
    },
    {
      name: 'sendReminders',
      label: 'Reminders',
      description: 'Once, to those who have not begun',
    },
    {
      name: 'reminderDays',
      label: 'Remind before the end',
      description: 'So long before an invitation ends',
      range: [1, 30, 'days'],
    },
  ],
  retention: [
    {
      name: 'autoDeleteExpired',
      label: 'Delete old candidates',
      description: 'With their answers, results and notes. Whoever was hired stays',
    },
    {
      name: 'retentionDays',
      label: 'Keep them for',
      description: 'Counted from the last thing that happened to them',
      range: [30, 3650, 'days'],
    },
  ],
}
