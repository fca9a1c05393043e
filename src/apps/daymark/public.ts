/** What other apps may call of Daymark: the workspace's meetings. */
export type { MeetingForm } from './meetings/meetingForm.ts'
export { ScheduleMeetingDialog } from './meetings/ScheduleMeetingDialog.tsx'
export { changeMeeting, planMeeting, removeMeeting, useMeetings } from './meetings/useMeetings.ts'
export { WorkspaceMeetingRow } from './meetings/WorkspaceMeetingRow.tsx'
export type { MeetingOccurrence, WorkspaceMeeting } from './records/meetings.ts'
