/** What the player itself says, in the order of the lists below. */
const names = [
  'ok',
  'next',
  'submit',
  'start',
  'back',
  'required',
  'invalidEmail',
  'invalidUrl',
  'invalidNumber',
  'firstName',
  'lastName',
  'email',
  'phone',
  'company',
  'street',
  'city',
  'region',
  'postalCode',
  'country',
  'selectAll',
  'continue',
  'yes',
  'no',
  'accept',
  'other',
  'notLikely',
  'veryLikely',
  'signHere',
  'clear',
  'undo',
  'upload',
  'tooLarge',
  'pay',
  'saved',
  'offline',
  'thanks',
] as const

export type PlayerWords = Record<(typeof names)[number], string>

const lists: Record<string, string> = {
  en: `OK|Next|Submit|Start|Back|This field is required|Please enter a valid email address|Please enter a valid URL starting with http:// or https://|Please enter a valid number|First name|Last name|Email|Phone|Company|Street and number|City|State or region|Postal code|Country|Select all that apply|Continue|Yes|No|I accept|Other|Not likely|Very likely|Sign here|Clear|Undo|Click to upload or drag and drop|This file is too large.|Go to payment|What you answer is saved as you go, also if you stop before the end.|There is no connection. Your answers are kept here, and sent as soon as it is back.|Thank you! Your answers have arrived.`,
  ar: `حسنًا|التالي|إرسال|ابدأ|رجوع|هذا الحقل مطلوب|يرجى إدخال بريد إلكتروني صالح|يرجى إدخال رابط صالح يبدأ بـ http:// أو https://|يرجى إدخال رقم صالح|الاسم الأول|اسم العائلة|البريد الإلكتروني|الهاتف|الشركة|الشارع والرقم|المدينة|المنطقة|الرمز البريدي|البلد|اختر كل ما ينطبق|متابعة|نعم|لا|أوافق|أخرى|غير مرجح|مرجح جدًا|وقّع هنا|مسح|تراجع|انقر للرفع أو اسحب الملف إلى هنا|هذا الملف كبير جدًا.|الانتقال إلى الدفع|تُحفظ إجاباتك أثناء تقدمك، حتى إذا توقفت قبل النهاية.|لا يوجد اتصال. إجاباتك محفوظة هنا وستُرسل فور عودة الاتصال.|شكرًا لك! وصلت إجاباتك.`,
  de: `OK|Weiter|Absenden|Los geht’s|Zurück|Bitte beantworten Sie diese Frage|Bitte geben Sie eine gültige E-Mail-Adresse ein|Bitte geben Sie eine gültige Adresse ein, die mit http:// oder https:// beginnt|Bitte geben Sie eine gültige Zahl ein|Vorname|Nachname|E-Mail|Telefon|Firma|Straße und Hausnummer|Ort|Bundesland oder Region|Postleitzahl|Land|Mehrere Antworten sind möglich|Weiter|Ja|Nein|Ich stimme zu|Andere|Unwahrscheinlich|Sehr wahrscheinlich|Hier unterschreiben|Löschen|Rückgängig|Datei auswählen oder hierher ziehen|Diese Datei ist zu groß.|Zur Zahlung|Ihre Antworten werden laufend gespeichert, auch wenn Sie vor dem Ende aufhören.|Es besteht keine Verbindung. Ihre Antworten bleiben hier und werden gesendet, sobald sie wieder da ist.|Vielen Dank! Ihre Antworten sind angekommen.`,
}

const read = (list: string): PlayerWords => {
  const words = list.split('|')
  return Object.fromEntries(names.map((name, i) => [name, words[i] ?? ''])) as PlayerWords
}

/** A language that the player doesn't speak gets English words. */
export const playerWords = (language: string): PlayerWords => read(lists[language] ?? lists.en!)
