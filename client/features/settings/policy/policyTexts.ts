/**
 * Holds the full privacy policy as plain data, once in English and once in Dutch, in one shape
 * that a page can render without knowing the language. The record type demands both languages, so
 * leaving one out fails the type check. It can't compare their content, though: both now have the
 * same seven sections in the same order, with equal numbers of points and paragraphs, and an edit
 * to one has to be repeated by hand in the other. The texts are complete strings without
 * placeholders or translation keys.
 */
interface Policy {
  /**
   * Heading of the whole policy in its own language, apart from the `title` that each section has.
   * The sections carry no identifier, so their titles and positions are all that tells them apart.
   * Several paragraphs lead the reader to a place in the settings by the names of its screens, in
   * English and in Dutch. These names are typed out in the text, so renaming such a screen in the
   * translations leaves the old name standing here until both languages are edited.
   */
  title: string
  /**
   * A whole sentence with the date written out in the policy's language, not a date value. Nothing
   * here formats it or derives it from the content, so it has to be changed by hand, in both
   * languages, together with the text. The periods named in the sections are typed out in the same
   * way, such as the 30 days before a deleted account is erased and the 90 days after which an
   * unused device is signed out. If the server's periods change, these sentences don't follow.
   */
  updated: string
  /**
   * One paragraph that announces what the sections answer: what is kept, why, who sees it, and how
   * to take it along or have it erased. The first section covers what is kept, the second both why
   * and who sees it, and the fifth export and deletion. Removing or splitting one of these
   * therefore affects the introduction too. In `sections`, both lists are optional and the type
   * accepts a section with both or neither, so code that renders them has to check each one. At
   * present the first section uses points and the others use paragraphs.
   */
  intro: string
  /** Each section has either named points or paragraphs. */
  sections: { title: string, points?: { name: string, text: string }[], paragraphs?: string[] }[]
}

/** Privacy policy. Update it whenever Ruvo stores other data. */
export const policies: Record<'en' | 'nl', Policy> = {
  en: {
    title: 'Privacy policy',
    updated: 'Last updated on 30 December 2026',
    intro: 'Ruvo is a reading diary: you keep your books in it, time your reading, and read along with friends. This page says what Ruvo keeps about you, why, who sees it, and how you take it with you or have it erased.',
    sections: [
      {
        title: 'What is stored',
        points: [
          { name: 'Your account', text: 'name, username, email address, a scrambled form of your password from which nobody can read it, what you write in your profile, your settings, your time zone and language, and for each device on which you are signed in what its browser calls itself and when it was last used.' },
          { name: 'Your reading', text: 'your books with their status, dates, pages and minutes, and what follows from them: stamps, streak, goals, challenges, badges and statistics.' },
          { name: 'What you add', text: 'reviews, ratings, moods, trigger warnings, your own shelves, photos for your profile or for a cover, files you import, and books you enter yourself. Books that Ruvo didn’t know before join the catalogue for everybody, without your name.' },
          { name: 'People you read with', text: 'friends and requests, blocked readers, recommendations, buddy reads and clubs with their messages and votes. If you look for friends through your contacts, your device sends scrambled email addresses; only those that match a reader are kept.' },
          { name: 'Feedback', text: 'what you write to us, with the screenshots and device details that you add, and your email address for our answer.' },
        ],
      },
      {
        title: 'Why it is stored',
        paragraphs: [
          'All of it serves the app itself. Nothing is sold, there is no advertising, and nobody follows you from one site to another.',
          'Everybody with an account can find you by your name and see your profile with its photo and links, except readers you have blocked. You choose under Settings, Privacy who sees your bookcase, your reviews and your progress: everybody, friends, or only you. With a public link, people without an account see your public shelves as well. Those you read with see how far you are in that book and what you write there. Ratings also count in the average of a book, without your name, unless the book is only for you.',
          'Ruvo sends mail when you reset your password, and the notifications that are switched on in your settings. A mail service delivers them and sees your address and the message.',
        ],
      },
      {
        title: 'Book data from outside catalogues',
        paragraphs: [
          'When you search for a book that Ruvo doesn’t know, our server asks Open Library for it, and so it does for the cover and the description of a book that you open or add. Open Library then sees the words you search for, the title and author, or the ISBN, and not who asks. Covers come through our own server too, so your device never calls the outside catalogue.',
        ],
      },
      {
        title: 'Camera and photos',
        paragraphs: [
          'The camera reads barcodes on your device; what it sees while it does so is neither stored nor sent. A photo reaches our server only when you choose it as a profile picture, as a cover or as a screenshot. Before that it is made smaller, and the place where it was taken is removed.',
        ],
      },
      {
        title: 'Access, export and deletion',
        paragraphs: [
          'Under Settings, Import and export, you download everything that Ruvo keeps about you at any time.',
          'Under Settings, Email and password, you delete your account. Others no longer see it from that moment on, and after 30 days it is erased with everything in it, unless you sign in again before then. Feedback stays, without your name and address, and so do books that you added to the catalogue.',
          'Until then your data is kept for as long as you have an account. A device that hasn’t been used for 90 days is signed out and forgotten.',
        ],
      },
      {
        title: 'Security',
        paragraphs: [
          'Connections to Ruvo are encrypted. In a browser your session is held in a cookie that no other site and no script can read; the phone app holds it in the secure storage of your device. To keep others from guessing passwords, our server counts calls by network address, and forgets them after about a day.',
          'Your data is stored in a database on our server. Your device keeps only a reading session until our server has it, a review until you post it, messages until they are sent, what you write for your own bingo card until you make it, your latest searches until you sign out, and a few choices and error notes of its own.',
        ],
      },
      {
        title: 'Questions',
        paragraphs: ['Ask us under Settings, Give feedback. We answer by email.'],
      },
    ],
  },
  nl: {
    title: 'Privacybeleid',
    updated: 'Laatst bijgewerkt op 30 december 2026',
    intro: 'Ruvo is een leesdagboek: je houdt er je boeken in bij, meet je leestijd en leest samen met vrienden. Op deze pagina staat wat Ruvo over je bewaart, waarom, wie het ziet, en hoe je het meeneemt of laat wissen.',
    sections: [
      {
        title: 'Wat we bewaren',
        points: [
          { name: 'Je account', text: 'naam, gebruikersnaam, e-mailadres, een versleutelde vorm van je wachtwoord waaruit niemand het kan aflezen, wat je in je profiel schrijft, je instellingen, je tijdzone en taal, en voor elk apparaat waarop je bent ingelogd hoe de browser zichzelf noemt en wanneer het voor het laatst is gebruikt.' },
          { name: 'Je leesgegevens', text: 'je boeken met hun status, datums, pagina’s en minuten, en wat daaruit volgt: stempels, streak, doelen, uitdagingen, badges en statistieken.' },
          { name: 'Wat je toevoegt', text: 'reviews, beoordelingen, sferen, triggerwarnings, je eigen planken, foto’s voor je profiel of een cover, bestanden die je importeert, en boeken die je zelf invoert. Boeken die Ruvo nog niet kende, komen voor iedereen in de catalogus, zonder je naam.' },
          { name: 'Je gezelschap', text: 'vrienden en verzoeken, geblokkeerde lezers, aanbevelingen, buddy reads en clubs met hun berichten en stemmen. Zoek je vrienden via je contacten, dan stuurt je apparaat versleutelde e-mailadressen; alleen die van een lezer worden bewaard.' },
          { name: 'Feedback', text: 'wat je ons schrijft, met de screenshots en apparaatgegevens die je meestuurt, en je e-mailadres voor ons antwoord.' },
        ],
      },
      {
        title: 'Waarom we het bewaren',
        paragraphs: [
          'Alles dient de app zelf. Er wordt niets verkocht, er is geen reclame, en niemand volgt je van de ene site naar de andere.',
          'Iedereen met een account kan je op naam vinden en ziet je profiel met foto en links, behalve lezers die je hebt geblokkeerd. Onder Instellingen, Privacy kies je wie je boekenkast, je reviews en je voortgang ziet: iedereen, vrienden of alleen jij. Met een openbare link zien ook mensen zonder account je openbare planken. Wie met je meeleest, ziet hoe ver je in dat boek bent en wat je daar schrijft. Beoordelingen tellen ook mee in het gemiddelde van een boek, zonder je naam, tenzij het boek alleen voor jou is.',
          'Ruvo stuurt e-mail als je je wachtwoord opnieuw instelt, en de meldingen die in je instellingen aanstaan. Een maildienst bezorgt ze en ziet je adres en het bericht.',
        ],
      },
      {
        title: 'Boekgegevens van andere catalogi',
        paragraphs: [
          'Zoek je een boek dat Ruvo niet kent, dan vraagt onze server ernaar bij Open Library. Dat doet hij ook voor de cover en de beschrijving van een boek dat je opent of toevoegt. Open Library ziet dan je zoekwoorden, de titel en de auteur, of het ISBN, en niet wie het vraagt. Ook covers komen via onze eigen server: je apparaat neemt nooit zelf contact op met de andere catalogus.',
        ],
      },
      {
        title: 'Camera en foto’s',
        paragraphs: [
          'De camera leest barcodes op je apparaat zelf; wat hij daarbij ziet, wordt niet bewaard en niet verstuurd. Een foto komt pas op onze server als je die kiest als profielfoto, cover of screenshot. Daarvoor wordt hij verkleind en verdwijnt de plaats waar hij is gemaakt.',
        ],
      },
      {
        title: 'Inzien, exporteren en verwijderen',
        paragraphs: [
          'Onder Instellingen, Import en export download je op elk moment alles wat Ruvo over je bewaart.',
          'Onder Instellingen, E-mail en wachtwoord verwijder je je account. Anderen zien het vanaf dat moment niet meer, en na 30 dagen wordt het met alles erin gewist, tenzij je voor die tijd weer inlogt. Feedback blijft, zonder je naam en adres, net als boeken die je aan de catalogus hebt toegevoegd.',
          'Tot dan bewaren we je gegevens zolang je een account hebt. Een apparaat dat 90 dagen niet is gebruikt, wordt uitgelogd en vergeten.',
        ],
      },
      {
        title: 'Beveiliging',
        paragraphs: [
          'Verbindingen met Ruvo zijn versleuteld. In een browser staat je sessie in een cookie die geen andere site en geen script kan lezen; de app op je telefoon bewaart haar in de beveiligde opslag van je apparaat. Om te voorkomen dat iemand wachtwoorden raadt, telt onze server verzoeken per netwerkadres; na ongeveer een dag vergeet hij die.',
          'Je gegevens staan in een database op onze server. Op je apparaat blijven alleen een leessessie tot onze server die heeft, een review tot je die plaatst, berichten tot ze verstuurd zijn, de teksten voor je eigen bingokaart tot je de kaart maakt, je laatste zoekopdrachten tot je uitlogt, en een paar keuzes en foutnotities van het apparaat zelf.',
        ],
      },
      {
        title: 'Vragen',
        paragraphs: ['Stel ze onder Instellingen, Feedback geven. We antwoorden per e-mail.'],
      },
    ],
  },
}
