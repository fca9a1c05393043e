const moment = new Intl.DateTimeFormat('en-US', {
  month: 'short',
  day: 'numeric',
  hour: '2-digit',
  minute: '2-digit',
  hourCycle: 'h23',
})

/** "Mar 4, 09:30" */
export const momentText = (time: string): string => moment.format(new Date(time))
