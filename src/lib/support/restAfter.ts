/** What somebody wrote while a text was on its way. Who changed the text itself keeps all of it. */
export const restAfter = (sent: string, written: string): string =>
  written.startsWith(sent) ? written.slice(sent.length).trimStart() : written
