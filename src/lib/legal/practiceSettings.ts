/** What holds for a practice until an admin chooses otherwise. */
export const practiceSettings = {
  matters: {
    /** Before the number of each new matter. */
    prefix: 'M',
  },
  hours: {
    /** How many a colleague can work in a week. */
    week: '40',
  },
  reminders: {
    /** How many days before a date people hear of it. */
    days: '7, 1, 0',
    /** Whether these also come by mail. */
    mail: true,
  },
  portal: {
    /** The practice's name for clients; the workspace's without it. */
    name: '',
  },
}
