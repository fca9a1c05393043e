/**
 * The tips of the info center, in the order in which they are shown. Each title is also the React
 * key of its entry, so no two tips may share one. Both parts are searched and shown as plain text:
 * markup would appear as typed, and the braces around first_name stay as they are, since nothing
 * is filled in here. A new tip needs nothing but another entry, while a further property would
 * stay unseen until the list reads it.
 */
export const guidance = [
  {
    title: 'Write to people who asked for it',
    text: 'A bought list brings complaints, and complaints bring all your mail into the spam folder. An audience that asks its readers to confirm stays small and keen.',
  },
  {
    title: 'Say in the subject what is inside',
    text: 'Forty characters are what a phone shows. Put the thing itself first: “Open day on 4 May” is opened more often than “Exciting news from us”.',
  },
  {
    title: 'Use the preview text',
    text: 'Most inboxes show it after the subject. Left empty, they show whatever the email begins with, often “Can’t read this?”.',
  },
  {
    title: 'One email, one step',
    text: 'Decide what readers should do, and give it the one button. Three offers side by side get fewer clicks together than one alone.',
  },
  {
    title: 'Make it easy to leave',
    text: 'Every email carries a link, and mail programs show a button of their own. Whoever doesn’t find it presses “Spam” instead, which costs you more than a reader.',
  },
  {
    title: 'Names in emails',
    text: 'Write {{first_name}} where the name belongs, or any of your custom fields. Where nobody knows it, nothing stands there: so let the sentence work without it.',
  },
  {
    title: 'Clean the list now and then',
    text: 'Under “Health” a scan finds addresses that don’t exist, shared mailboxes and people who haven’t read for half a year. Addresses that came back are left out by themselves.',
  },
  {
    title: 'Begin slowly from a new domain',
    text: 'Providers don’t trust a domain that sends ten thousand emails on its first day. Start with your keenest readers and grow over three weeks.',
  },
]
