import { isObject, type JsonObject, readList, readObject, readText } from '../read.ts'

export interface ContactField {
  key: 'first_name' | 'last_name' | 'phone' | 'email' | 'company'
  label: string
  visible: boolean
  required: boolean
}

/** What a question asks of its answer, each key for some types. */
export interface QuestionValidation {
  min?: number
  max?: number
  minLength?: number
  maxLength?: number
  scaleMin?: number
  scaleMax?: number
  startLabel?: string
  midLabel?: string
  endLabel?: string
  matrixRows?: string[]
  matrixColumns?: string[]
  /** The lasting keys of rows and columns, as `optionKeys`. */
  matrixRowKeys?: string[]
  matrixColumnKeys?: string[]
  allowedFileTypes?: string[]
  maxFileSizeMB?: number
  contactFields?: ContactField[]
  defaultCountry?: string
  priorityCountries?: string[]
  multipleSelection?: boolean
  /** The pictures of options, by their keys. */
  optionImages?: Record<string, string>
  /** The same by their texts, in older forms. `picturesOf` reads both. */
  pictureChoiceImages?: Record<string, string>
  showOther?: boolean
  /** What a payment step asks for, and where it is paid. */
  amount?: string
  currency?: string
  paymentUrl?: string
}

export interface QuestionMedia {
  type: 'image' | 'video' | 'audio'
  source: string
  url: string
}

export interface FormQuestion {
  id: string
  type: string
  title: string
  description?: string
  placeholder?: string
  required: boolean
  options?: string[]
  /**
   * What stays when an option is worded anew or moved: translations and sums go by it. Without these, each option's text
   * is its own key.
   */
  optionKeys?: string[]
  validation?: QuestionValidation
  media?: QuestionMedia
}

export interface FormTheme {
  primaryColor: string
  backgroundColor: string
  fontFamily: string
  borderRadius: string
  backgroundType: string
  darkMode: boolean
  questionColor?: string
  answerColor?: string
  buttonColor?: string
  buttonColorMode?: string
  buttonGradientStart?: string
  buttonGradientEnd?: string
  buttonGradientDirection?: string
  buttonTextColor?: string
  backgroundValue?: string
  /** In percent. */
  backgroundBrightness?: number
  fontSize?: string
  fontSizeValue?: number
  fontWeight?: number
  fontStyle?: string
  logoUrl?: string
  /** Its height in pixels. */
  logoSize?: number
  logoAlignment?: string
}

export const defaultTheme: FormTheme = {
  primaryColor: '#6366F1',
  backgroundColor: '#ffffff',
  fontFamily: 'Inter',
  borderRadius: '12px',
  backgroundType: 'solid',
  darkMode: false,
}

export interface FormSettings {
  /** Addresses with commas between, as typed. */
  submissionAlertRecipients?: string
  showQuestionNumbers?: boolean
  showProgress?: boolean
  /** The last day on which answers are taken. */
  closesOn?: string
  mostResponses?: number
  /** After so many days an answer is deleted. */
  retentionDays?: number
  /** Where people go on from the last screen. */
  redirectUrl?: string
}

/** Shown between questions, and never answered. */
const layoutTypes = ['welcome', 'thankyou', 'statement', 'section']
export const isLayoutOnly = (type: string): boolean => layoutTypes.includes(type)

export const usualContactFields: readonly ContactField[] = [
  { key: 'first_name', label: 'First name', visible: true, required: true },
  { key: 'last_name', label: 'Last name', visible: true, required: true },
  { key: 'email', label: 'Email', visible: true, required: true },
  { key: 'phone', label: 'Phone', visible: false, required: false },
  { key: 'company', label: 'Company', visible: false, required: false },
]

export function contactFieldsOf(validation: QuestionValidation = {}): readonly ContactField[] {
  const own = validation.contactFields
  return own?.length ? own : usualContactFields
}

export const matrixRowsOf = ({ matrixRows }: QuestionValidation = {}): readonly string[] =>
  matrixRows ?? ['Row 1', 'Row 2']
export const matrixColumnsOf = ({ matrixColumns }: QuestionValidation = {}): readonly string[] =>
  matrixColumns ?? ['Column 1', 'Column 2', 'Column 3']

/** A picture choice shows two choices before anybody has named some. */
export const optionsOf = ({ type, options = [] }: Pick<FormQuestion, 'type' | 'options'>) =>
  type === 'picture_choice' && options.length === 0 ? ['Choice 1', 'Choice 2'] : options

/** More points than anybody can tell apart; a form from elsewhere may ask for billions. */
const mostPoints = 101

/** Stars for a rating, and the points of the other scales. */
export function pointsOf({ type, validation = {} }: FormQuestion): number[] {
  const { scaleMin = type === 'rating' ? 1 : 0, scaleMax = type === 'rating' ? 5 : 10 } = validation
  const length = Math.min(Math.max(0, scaleMax - scaleMin + 1), mostPoints)
  return Array.from({ length }, (_, i) => scaleMin + i)
}

const lists = [
  'matrixRows',
  'matrixColumns',
  'matrixRowKeys',
  'matrixColumnKeys',
  'allowedFileTypes',
  'contactFields',
  'priorityCountries',
]

/** Files from elsewhere may have anything where a list belongs. */
const readValidation = (stored: unknown): QuestionValidation =>
  Object.fromEntries(
    Object.entries(readObject(stored)).filter(
      ([name, value]) => !lists.includes(name) || Array.isArray(value),
    ),
  )

/** Stored questions, or those of a file. What isn't one is left out. */
export const readQuestions = (stored: unknown): FormQuestion[] =>
  readList(stored).flatMap((item) => {
    if (!isObject(item) || typeof item.id !== 'string' || typeof item.type !== 'string') return []
    return {
      ...(item as unknown as FormQuestion),
      title: readText(item.title, ''),
      required: item.required === true,
      ...(item.options !== undefined && { options: readList(item.options).map(String) }),
      ...(item.validation !== undefined && { validation: readValidation(item.validation) }),
    }
  })

export const readTheme = (stored: unknown): FormTheme => ({
  ...defaultTheme,
  ...(readObject(stored) as Partial<FormTheme>),
})

export const readSettings = (stored: unknown): FormSettings => readObject(stored) as FormSettings

/** All words of a question, for searching. */
export function questionSearchText(question: FormQuestion | undefined): string {
  if (!question) return ''
  const { title, description, placeholder, options = [], validation = {} } = question
  const { startLabel, midLabel, endLabel, matrixRows = [], matrixColumns = [] } = validation
  return [
    title,
    description,
    placeholder,
    ...options,
    startLabel,
    midLabel,
    endLabel,
    ...matrixRows,
    ...matrixColumns,
  ]
    .filter(Boolean)
    .join(' ')
}

export type Answers = Readonly<Record<string, unknown>>

/** A form as it was published, or as it stands in the builder. */
export interface FormContent {
  title: string
  description: string | null
  questions: FormQuestion[]
  theme: FormTheme
  settings: FormSettings
  logic_rules: JsonObject
  /** In which the form's own texts are written. */
  language: string
}

export const readContent = (stored: unknown): FormContent => {
  const form = readObject(stored)
  return {
    title: readText(form.title, ''),
    description: readText(form.description, '') || null,
    questions: readQuestions(form.questions),
    theme: readTheme(form.theme),
    settings: readSettings(form.settings),
    logic_rules: readObject(form.logic_rules),
    language: readText(form.language, 'en'),
  }
}
