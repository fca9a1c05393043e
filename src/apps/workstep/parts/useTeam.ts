import { type Colleague, useColleagues } from '#core/talk/useColleagues.ts'

/** Those who can have tasks. Guests of the workspace, such as shareholders, see none of its projects. */
export const useTeam = (): Colleague[] => useColleagues().filter(({ role }) => role !== 'guest')
