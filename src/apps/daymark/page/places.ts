/**
 * Names a meeting's place by its type; unlisted types give undefined.
 */
export const placeNames: Partial<Record<string, string>> = {
  video_call: 'Video call',
  google_meet: 'Google Meet',
  teams: 'Microsoft Teams',
  zoom: 'Zoom',
  phone: 'Phone call',
  in_person: 'In person',
}
