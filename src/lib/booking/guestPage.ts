import type { OfferedTime } from './freeTimes.ts'

/** What booking pages show, as the function for guests gives it. */

export interface Branding {
  logo_url: string | null
  primary_color: string | null
  accent_color: string | null
  text_color: string | null
  custom_welcome_text: string | null
  footer_text: string | null
  hide_powered_by: boolean
}

export interface GuestQuestion {
  id: string
  built_in: string | null
  label: string
  question_type: string
  is_required: boolean
  placeholder: string | null
  options: string[] | null
}

/** An event type as its guests see it. */
export interface GuestType {
  id: string
  slug: string
  title: string
  description: string
  color: string
  duration_minutes: number
  available_durations: number[] | null
  location_type: string
  location_details: string
  requires_confirmation: boolean
  max_days_ahead: number
  /** In one booking, whoever makes it included. */
  max_attendees: number
  allowed_timezones: string[] | null
  questions: GuestQuestion[]
}

export interface HostPage {
  name: string
  avatar_url: string | null
  branding: Branding | null
  types: GuestType[]
}

/** A booking on its guest's own page. */
export interface GuestBooking {
  title: string
  status: string
  starts_at: string
  ends_at: string
  guest_name: string
  guest_email: string
  guest_timezone: string | null
  location_type: string
  location: string
  meeting_url: string | null
  cancellation_reason: string | null
  hosts: string[]
  branding: Branding | null
  /** Whether letters tell the guest of it. */
  is_mailed: boolean
  /** Where they choose another time, if this one came to nothing. */
  again: string | null
  can_move: boolean
  max_days_ahead: number | null
  after: { type: string; config: Record<string, unknown> }[]
}

export type FreeDays = Partial<Record<string, OfferedTime[]>>
