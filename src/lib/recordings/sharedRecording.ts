/** A recording as whoever has its link gets it. */
export interface SharedRecording {
  title: string
  /** Whose it is; some workspaces have no name of their own. */
  company: string | null
  recorded_at: string
  duration_seconds: number | null
  mime_type: string
  segments: { speaker: string; start_time: number; text: string }[]
  /** Plays for so long that one can listen to the end; then the page asks for another one. */
  url: string
}
