/**
 * Builds a fixed list of invented contacts whose last contact is given in days before now, so the
 * sample looks recent whenever it is loaded.
 */
const day = 86_400_000
/**
 * Taken once, so the contacts share one reference time: daysAgo 3 gives a last_at exactly 72 hours
 * before it.
 */
const began = Date.now()

/**
 * The hours are null where there is no reply time to show, as for the newsletter that was never
 * written to.
 */
const contact = (
  name: string,
  email: string,
  sent: number,
  received: number,
  daysAgo: number,
  theirHours: number | null,
  yourHours: number | null,
  score: number,
) => ({
  name,
  email,
  sent,
  received,
  last_at: new Date(began - daysAgo * day).toISOString(),
  theirHours,
  yourHours,
  score,
})

/** People with whom somebody may write, those who get most letters first. All of it is invented. */
export const demoContacts = [
  contact('Mara Lindqvist', 'mara@northlake.example', 64, 71, 0, 1.4, 0.8, 92),
  contact('Ines Okafor', 'ines@brightwater.example', 48, 52, 1, 2.6, 1.9, 84),
  contact('Jonas Weil', 'jonas@weil-partner.example', 31, 28, 2, 5.1, 3.4, 71),
  contact('Tomás Rivero', 'tomas@riverowood.example', 22, 25, 0, 8.2, 4.0, 63),
  contact('Amira Said', 'amira@saidstudio.example', 14, 11, 3, 12.5, 6.7, 52),
  contact('Greta Holm', 'greta@holmlegal.example', 9, 7, 2, 26, 9.3, 41),
  contact('Owen Clarke', 'owen@clarkeit.example', 4, 3, 0, 18, 21, 27),
  contact('Design Weekly', 'hello@designweekly.example', 0, 26, 1, null, null, 15),
]
