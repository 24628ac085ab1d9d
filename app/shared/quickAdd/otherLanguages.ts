/**
 * Only English dates are read. But beside a day in another language, "18:00" is no hour of today. "*" stands for any
 * ending. All names are known without their accents, too.
 */
const days = {
  arabic: 'غدا, غدًا, غداً, الإثنين, الثلاثاء, الأربعاء, الخميس, الجمعة, السبت, الأحد',
  czech: 'zítra, pozítří, pondělí, úterý, středa, středu, čtvrtek, pátek, sobota, sobotu, neděle, neděli',
  danish: 'imorgen, mandag, tirsdag*, onsdag*, torsdag*, fredag*, lørdag*, søndag*',
  dutch: 'overmorgen, maandag*, dinsdag*, woensdag*, donderdag*, vrijdag*, zaterdag*, zondag*',
  finnish: 'huomenna, ylihuomenna, maanantai*, tiistai*, keskiviik*, torstai*, perjantai*, lauantai*, sunnuntai*',
  french: 'demain, lundi, mardi, mercredi, jeudi, vendredi, samedi, dimanche',
  german: 'morgen, übermorgen, montag, montagabend, dienstag*, mittwoch*, donnerstag*, freitag*, samstag*, sonntag*',
  greek: 'αύριο, μεθαύριο, δευτέρα, τρίτη, τετάρτη, πέμπτη, παρασκευή, σάββατο, κυριακή',
  hebrew: 'מחר, מחרתיים, ב?שבת, ב?יום (?:ראשון|שני|שלישי|רביעי|חמישי|שישי|שבת)',
  hindi: 'कल, परसों, सोमवार, मंगलवार, बुधवार, गुरुवार, शुक्रवार, शनिवार, रविवार',
  hungarian:
    'holnap*, hétfőn?, hétfőre, kedd, kedden, keddre, szerda, szerdán, szerdára, csütörtök*, péntek, pénteken, péntekre, szombat, szombaton, szombatra, vasárnap*, (?:január|február|március|április|május|június|július|augusztus|szeptember|október|november|december) \\d+',
  indonesian: 'besok, senin, selasa, rabu, kamis, jumat, jum.at, sabtu, minggu',
  italian: 'domani, dopodomani, lunedì, martedì, mercoledì, giovedì, venerdì, sabato, domenica',
  persian: 'فردا, شنبه, یکشنبه, دوشنبه, سه‌شنبه, چهارشنبه, پنجشنبه, جمعه',
  polish:
    'jutro, jutra, pojutrze, poniedzia*, wtorek, wtorku, środa, środę, środy, czwartek, czwartku, piątek, piątku, sobota, sobotę, soboty, niedziel*',
  portuguese: 'amanhã, segunda, terça, quarta, quinta, sexta',
  romanian: 'poimâine, luni, miercuri, joi, vineri, sâmbătă, duminică',
  russian: 'завтра, послезавтра, понедельник*, вторник*, среда, среду, среды, четверг*, пятниц*, суббот*, воскресень*',
  slovak: 'zajtra, pozajtra, pondelok, utorok, streda, stredu, štvrtok, piatok, nedeľa, nedeľu',
  spanish: 'mañana, lunes, martes, miércoles, jueves, viernes, sábado, domingo',
  swedish: 'imorgon, morgon, övermorgon, måndag, tisdag*, lördag*, söndag',
  turkish: 'yarın, pazartesi*, çarşamba*, perşembe*, cuma, cumaya, cumartesi*, pazar',
  ukrainian: 'післязавтра, понеділ*, вівтор*, середа, середу, середи, четвер, п.ятниц*, субот*, неділя, неділю, неділі',
  vietnamese: 'ngày mai, thứ hai, thứ ba, thứ tư, thứ năm, thứ sáu, thứ bảy, chủ nhật',
}

/** Without their accents these are other words, as the state of Maine. */
const accentedDays = 'mâine, marți, salı, thứ \\d'

/** "12.1.", "31.3.27" and "le 12 à 10h", but not "release 1.0.11" and "clean den 12:30". */
const dayOfMonth =
  '(?<!(?:vom|aufgabe|kapitel) |[\\d.])0?[1-9]\\d?\\.(?:0?[1-9]|1[012])\\.(?:(?:19|20)\\d\\d|[2-9]\\d)?(?!\\.?\\d)|(?:le|il|el|den|d[ií]a) \\d\\d?\\b(?!:\\d)'

/** Behind a number, as in "3 mars". */
const months = [
  'januar, januari, januára, janvier, janv, janeiro, enero, gennaio, stycznia, ledna, ocak, ianuarie, января, січня, ιανουαρίου',
  'februar, februari, februára, février, févr, fevereiro, febrero, febbraio, lutego, února, şubat, februarie, февраля, лютого, φεβρουαρίου',
  'mars, marts, märz, maart, marzo, março, marca, března, mart, martie, maret, марта, березня, μαρτίου',
  'avril, abril, aprile, apríla, kwietnia, dubna, nisan, aprilie, апреля, квітня, απριλίου',
  'mai, mei, maj, maja, mája, mayo, maio, maggio, května, mayıs, мая, травня, μαΐου',
  'juni, juin, junio, junho, giugno, czerwca, června, júna, haziran, iunie, июня, червня, ιουνίου',
  'juli, juil, juillet, julio, julho, luglio, lipca, července, júla, temmuz, iulie, июля, липня, ιουλίου',
  'août, agosto, augusti, augusta, sierpnia, srpna, ağustos, augustus, agustus, августа, серпня, αυγούστου',
  'septembre, septiembre, setembro, settembre, septembra, września, září, eylül, septembrie, сентября, вересня, σεπτεμβρίου',
  'oktober, októbra, octobre, octubre, outubro, ottobre, października, října, ekim, octombrie, октября, жовтня, οκτωβρίου',
  'novembre, noviembre, novembro, novembra, listopada, listopadu, kasım, noiembrie, ноября, листопада, νοεμβρίου',
  'dezember, desember, décembre, diciembre, dezembro, dicembre, decembra, grudnia, prosince, aralık, decembrie, декабря, грудня, δεκεμβρίου',
  'fév, avr, déc, ene, abr, ago, dic, gen, giu, lug, ott, fev, dez, mrz, mrt, okt, sty, lut, kwi, cze, sie, wrz, paź, gru',
  'янв, фев, апр, авг, сен, окт, ноя, дек, *kuuta, tháng',
  'يناير, فبراير, مارس, أبريل, مايو, يونيو, يوليو, أغسطس, سبتمبر, أكتوبر, نوفمبر, ديسمبر',
  'בינואר, בפברואר, במרץ, באפריל, במאי, ביוני, ביולי, באוגוסט, בספטמבר, באוקטובר, בנובמבר, בדצמבר',
]

/** These are days only before an hour. Those with a capital letter need it: "run 5 mi 6:30" and "to do 5:30" are English. */
const shortDays = [
  'Do|Mi|So|mo|di|fr|sa|ma|wo|vr|za|zo|mån|tis|ons|tors?|fre|lör|sön|tirs?|lør|søn|lun|mer|jeu|ven|dim|mi[eé]|jue|vie|s[aá]b',
  'gio|seg|ter|qua|qui|sex|pn|pon|wt|śr|czw|sob|ndz|út|čt|pá|пн|вт|ср|чт|пт|сб|вс|нд',
].join('|')

/** No blanks stand around them. */
const unspaced =
  /明[日天後]|あした|[后後]天|曜|[周週][一二三四五六日天末]|星期|[禮礼]拜|\d ?[月日号號월일](?![間间])|내일|모레|요일|พรุ่งนี้|วัน(?:จันทร์|อังคาร|พุธ|พฤหัส|ศุกร์|เสาร์|อาทิตย์)/

const today =
  /(?<!\p{L})(?:heute|vandaag|vanavond|aujourd.hui|ce soir|hoy|esta (?:tarde|noche)|hoje|oggi|stasera|i ?(?:dag|kväll|aften)|tänään|dziś|dzisiaj|dnes|astăzi|bugün|bu akşam|сегодня|сьогодні|σήμερα|hari ini|hôm nay)(?!\p{L})|今[日天晚夜]|오늘/iu

/** "At" before "18:00", and "on" and "by" before "24.12.". With a capital letter it can be a name. */
export const otherLeadingWords =
  /(?<!\S)(?:(?:um|à|a las|alle|às|om|kl\.?|klo|o|saat|pukul|lúc|v|в|о|στις|am|den|le|el|il|em|dia|bis|zum|ab|avant le|pour le|antes del|para|entro|até|voor|senast|до|к|на) )+$/u

const withoutAccents = (names: string) =>
  names
    .normalize('NFD')
    .replace(/\p{Mn}/gu, '')
    .replaceAll('ı', 'i')
    .normalize()
const anyOf = (names: string) =>
  [names, withoutAccents(names)].join(', ').replaceAll(', ', '|').replaceAll('*', '\\p{L}*')

export const otherMonths = anyOf(months.join(', '))
const named = `${anyOf(Object.values(days).join(', '))}|${accentedDays.replaceAll(', ', '|')}`
const dayWords = new RegExp(
  `(?<![\\p{L}\\p{M}])(?:${named}|${dayOfMonth}|(?<=\\d(?:\\.|er|º)? (?:de )?)(?:${otherMonths}))(?![\\p{L}\\p{M}])`,
  'u',
)
const shortDay = new RegExp(`(?<!\\p{L})(?:${shortDays})[.,]* \\d\\d?[:.h]`, 'u')

/** Whether a text names a day in another language than English. */
export function namesOtherDay(text: string): boolean {
  const lowerCase = text.toLowerCase()
  return dayWords.test(lowerCase) || unspaced.test(text) || shortDay.test(`${text}\n${lowerCase}`)
}

/** An hour beside such words is today's, as it is without them. */
export const namesOtherToday = (text: string) => today.test(text)
