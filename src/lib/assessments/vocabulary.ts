/** The words and colours of assessments. What is stored may be another word, and shows as it is. */

interface Look {
  label: string
  color: string
}

const grey = 'var(--muted-foreground)'

export const testCategories = {
  cognitive: { label: 'Cognitive Ability', color: '#3b82f6' },
  personality: { label: 'Personality', color: '#ec4899' },
  programming: { label: 'Programming', color: '#10b981' },
  role_specific: { label: 'Role-Specific', color: '#6366f1' },
  language: { label: 'Language', color: '#06b6d4' },
  situational_judgment: { label: 'Situational Judgment', color: '#f97316' },
  software_skills: { label: 'Software Skills', color: '#8b5cf6' },
  iq: { label: 'IQ Tests', color: '#f59e0b' },
  typing_speed: { label: 'Typing Speed', color: '#14b8a6' },
  custom: { label: 'Custom', color: grey },
} satisfies Record<string, Look>
export type TestCategory = keyof typeof testCategories

export const difficultyLevels = {
  beginner: { label: 'Beginner', color: '#10b981' },
  intermediate: { label: 'Intermediate', color: '#3b82f6' },
  advanced: { label: 'Advanced', color: '#f97316' },
  expert: { label: 'Expert', color: '#ef4444' },
} satisfies Record<string, Look>
export type Difficulty = keyof typeof difficultyLevels

/** `label` is short, for lists; `name` says it in full. */
export const questionTypes = {
  multiple_choice: { label: 'MCQ', name: 'Multiple choice' },
  true_false: { label: 'T/F', name: 'True or false' },
  open_ended: { label: 'Open', name: 'Written answer' },
  code: { label: 'Code', name: 'Code' },
  numeric: { label: 'Num', name: 'Number' },
  matrix: { label: 'Matrix', name: 'Matrix' },
  ranking: { label: 'Rank', name: 'Put in order' },
  likert: { label: 'Likert', name: 'Agreement, without a right answer' },
  image_based: { label: 'Image', name: 'About a picture' },
}
export type QuestionType = keyof typeof questionTypes

/** In the order of a board's columns and the pipeline's stages, which have colours of their own. */
export const candidateStatuses = {
  invited: { label: 'Invited', color: '#3b82f6', stage: '#3b82f6', empty: 'No invited candidates' },
  in_progress: {
    label: 'In Progress',
    color: '#f59e0b',
    stage: '#f59e0b',
    empty: 'No active assessments',
  },
  completed: {
    label: 'Completed',
    color: '#10b981',
    stage: '#a855f7',
    empty: 'No completions yet',
  },
  reviewed: { label: 'Reviewed', color: '#a855f7', stage: '#06b6d4', empty: 'None reviewed' },
  hired: { label: 'Hired', color: '#059669', stage: '#10b981', empty: 'No hires yet' },
  rejected: { label: 'Rejected', color: '#ef4444', stage: '#ef4444', empty: 'None rejected' },
}
export type CandidateStatus = keyof typeof candidateStatuses

export const invitationStatuses = {
  sent: { label: 'Sent', color: '#3b82f6' },
  opened: { label: 'Opened', color: '#06b6d4' },
  started: { label: 'Started', color: '#f59e0b' },
  completed: { label: 'Completed', color: '#10b981' },
  expired: { label: 'Expired', color: '#ef4444' },
  revoked: { label: 'Revoked', color: grey },
}

export const recommendations = {
  strong_hire: { label: 'Strong Hire', color: '#059669' },
  hire: { label: 'Hire', color: '#22c55e' },
  neutral: { label: 'Neutral', color: '#f59e0b' },
  no_hire: { label: 'No Hire', color: '#f97316' },
  strong_no_hire: { label: 'Strong No Hire', color: '#ef4444' },
}
export type Recommendation = keyof typeof recommendations

export const feedbackCriteria = {
  technical: 'Technical Skills',
  problem_solving: 'Problem Solving',
  communication: 'Communication',
  culture_fit: 'Culture Fit',
  leadership: 'Leadership Potential',
}

/** The look of a stored word; of one that nobody knows its own text, in grey. */
export const lookOf = (looks: Readonly<Record<string, Look>>, key: string): Look =>
  (Object.hasOwn(looks, key) && looks[key]) || { label: key, color: grey }
