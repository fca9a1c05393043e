/** What of an equity company's settings holds until someone chooses, where server or database read it too. */
export const equityDefaults = {
  snapshots: {
    autoOnRoundClose: true,
    autoOnGrantExercise: false,
    maxRetention: 100,
    /** {event} and {date} are filled in. */
    labelFormat: '{event}, {date}',
  },
  valuation_expiry: {
    enabled: true,
    email_admins: false,
    /** Days before a valuation runs out. */
    windows: [90, 30],
  },
}
