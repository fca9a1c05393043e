/** What other apps may call of Daymark: the workspace's meetings, and the reader's own bookings. */

export { BookedHours } from './bookings/BookedHours.tsx'
export type { MeetingForm } from './meetings/meetingForm.ts'
export { ScheduleMeetingDialog } from './meetings/ScheduleMeetingDialog.tsx'
export { changeMeeting, planMeeting, removeMeeting, useMeetings } from './meetings/useMeetings.ts'
export { WorkspaceMeetingRow } from './meetings/WorkspaceMeetingRow.tsx'
export { bookingsBetween } from './records/bookings.ts'
export type { MeetingOccurrence, WorkspaceMeeting } from './records/meetings.ts'
