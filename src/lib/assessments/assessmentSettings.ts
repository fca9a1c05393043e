/** What a workspace's assessments do until somebody chooses. An empty name is the workspace's own, and an empty address that of whoever invited. */
export const usualAssessmentSettings = {
  defaultTimeLimit: 60,
  defaultPassingScore: 70,
  /** "percentage": each test counts by its weight. "points": all points count alike. */
  scoringMethod: 'percentage',
  randomizeQuestions: true,
  showResultsToCandidate: false,
  autoCloseAfterDays: 30,
  companyName: '',
  accentColor: '#f59e0b',
  showLogo: true,
  /** Where its file lies. */
  logo: '',
  customWelcome: 'Welcome to our assessment. Take your time and good luck!',
  tabDetection: true,
  copyPasteBlock: false,
  rightClickBlock: false,
  fullscreenEnforce: false,
  webcamProctoring: false,
  browserFingerprint: true,
  senderName: '',
  replyTo: '',
  sendReminders: true,
  reminderDays: 3,
  retentionDays: 365,
  autoDeleteExpired: false,
}

export type AssessmentSettings = typeof usualAssessmentSettings
