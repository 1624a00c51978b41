import dayjs from 'dayjs';

/** Makes dates and calendars follow the language of the interface. */
export function setDateLocale(language: string): void {
  // "en" alone stands for the American customs in the date library.
  const locale = (language === 'en' ? 'en_GB' : language).replace('_', '-').toLowerCase();
  // An unknown locale leaves the one before; "fr-be" is answered with "fr".
  if (locale.startsWith(dayjs.locale(locale))) return;
  console.warn(`[platform] The date library lacks the locale {${locale}}. Using {en}`);
  dayjs.locale('en');
}
