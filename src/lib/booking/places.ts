/** Where a booked meeting takes place, by the kinds that an event type offers. */
export const placeNames: Partial<Record<string, string>> = {
  video_call: 'Video call',
  google_meet: 'Google Meet',
  teams: 'Microsoft Teams',
  zoom: 'Zoom',
  phone: 'Phone call',
  in_person: 'In person',
}

interface Place {
  location_type: string
  location: string
  meeting_url: string | null
}

/** Whether people still have to be told how they meet: a call without a link, or a visit without an address. */
export const isPlaceOpen = ({ location_type, location, meeting_url }: Place): boolean =>
  !meeting_url && !location && location_type !== 'phone'

/** What guests are told about it. */
export function placeForGuest(place: Place, host: string): string {
  const { location_type, location, meeting_url } = place
  const name = placeNames[location_type] ?? ''
  if (!isPlaceOpen(place)) return meeting_url ?? (location || name)
  return `${name}. ${host} tells you ${location_type === 'in_person' ? 'where' : 'how to join'}.`
}
