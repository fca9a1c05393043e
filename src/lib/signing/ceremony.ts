import { isFilled, isSignedByHand } from './fieldTypes.ts'
import type { Place } from './places.ts'

/** What `inkseal-ceremony` and `inkseal-sign-here` answer: a signer's page as it is now. */
export interface CeremonyPage {
  /** What is still to be proved; nothing else of the agreement is told before. */
  missing?: ('email_code' | 'access_code')[]
  /** "o•••@example.com", where the code goes. */
  email_hint?: string
  step?: CeremonyStep
  sender: {
    name: string | null
    company: string
    logo_url: string | null
    color: string | null
    welcome: string | null
    /** Where the sender has set one. */
    look?: SenderLook | null
  }
  agreement?: {
    id: string
    title: string
    message: string | null
    page_count: number | null
    expires_at: string | null
    completed_at: string | null
    /** From the backend's root on. */
    file: string | null
    signed_file: string | null
    signed_sha256?: string | null
    /** Of the file as it was sent. */
    sha256: string | null
  }
  signer?: {
    id: string
    name: string
    email: string
    role: string
    signed_at: string | null
    has_consented: boolean
    /** Who is away, and has handed this signature over. */
    stands_in_for: string | null
  }
  fields?: CeremonyField[]
  filled?: FilledPlace[]
  /** What lies over the pages until everyone has signed, or for good. */
  watermarks?: PageMark[]
  /** Whether messages reach people at all. */
  mails?: boolean
  /** Stands for all that the sender could still change; it comes back with the signature. */
  form?: string
}

interface SenderLook {
  theme: string
  title: string | null
  background: string | null
  /** The words of the button that begins. */
  button: string | null
  has_progress: boolean
  has_company: boolean
  accent: string
  font: string
  /** Of corners, in pixels. */
  radius: number
  is_powered: boolean
}

export type CeremonyStep =
  'open' | 'waiting' | 'copy' | 'signed' | 'declined' | 'completed' | 'voided' | 'expired'

/** A field of the signer's own. */
export interface CeremonyField extends Place {
  id: string
  document_id: string
  signer_id: string | null
  field_type: string
  page_number: number
  required: boolean
  label: string | null
  placeholder: string | null
  default_value: string | null
  /** Whether the signer may change what the sender has filled in. */
  is_open: boolean
  value: string | null
  options: string[]
  font_size: number
  font_family: string | null
}

/** What the sender has filled in stands, unless they leave it to the signer. The server holds to it. */
export const isFixed = ({
  field_type,
  default_value,
  is_open,
}: Pick<CeremonyField, 'field_type' | 'default_value' | 'is_open'>): boolean =>
  isFilled(default_value) &&
  !is_open &&
  !isSignedByHand(field_type) &&
  field_type !== 'date_signed' &&
  !(field_type === 'checkbox' && default_value === 'false')

/** A text over every page. */
export interface PageMark {
  id: string
  text: string
  opacity: number
  /** In degrees, clockwise. */
  rotation: number
  font_size: number
  color: string
  position: string
}

/** What somebody else has filled in. */
export interface FilledPlace extends Place {
  id: string
  field_type: string
  page_number: number
  font_size: number
  value: string
}
