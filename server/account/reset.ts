/*
 * Mails single-use links for choosing a new password and redeems them within the hour. Sending
 * stores only the hash of a fresh token and puts the token itself in the mail; confirming hashes
 * the token it receives and looks for an equal hash. Redeeming deletes the row and stores the
 * password in one transaction, so neither happens without the other. The cleanup removes rows that
 * confirming already refuses for their age, so it may run at any moment.
 */
import { and, eq, gt, isNull, lt } from 'drizzle-orm'
import type { Locale } from '@contract/keys'
import { ago, hour } from '../clock'
import { passwordResets, users } from '../db/schema'
import { hashToken, newToken, type Reader } from '../http/access'
import { ApiError } from '../http/errors'
import { withinLimit } from '../http/limits'
import { fill } from '../notices/texts'
import type { Services } from '../services'
import { localeOf } from './locale'
import { forgetWrongPasswords, hashPassword } from './passwords'
import { setPassword } from './security'

/**
 * Typing this by Locale makes a language without a text a compile error. Translations must keep
 * {name} and {link}, which sendReset fills in. The promised hour is the one confirmReset checks,
 * so change both together.
 */
const texts: Record<Locale, { subject: string, text: string }> = {
  en: {
    subject: 'Choose a new password for Ruvo',
    text: 'Hello {name},\n\nYou can choose a new password here. The link works once, for one hour.\n\n{link}\n\nIf you didn’t ask for this, nothing has changed and you can delete this message.',
  },
  nl: {
    subject: 'Kies een nieuw wachtwoord voor Ruvo',
    text: 'Hallo {name},\n\nHier kies je een nieuw wachtwoord. De link werkt één keer, een uur lang.\n\n{link}\n\nHeb je hier niet om gevraagd? Dan is er niets veranderd en kun je dit bericht weggooien.',
  },
  de: {
    subject: 'Neues Passwort für Ruvo wählen',
    text: 'Hallo {name},\n\nhier kannst du ein neues Passwort wählen. Der Link funktioniert einmal, eine Stunde lang.\n\n{link}\n\nDu hast das nicht angefordert? Dann hat sich nichts geändert, und du kannst diese Nachricht löschen.',
  },
  fr: {
    subject: 'Choisis un nouveau mot de passe pour Ruvo',
    text: 'Bonjour {name},\n\nTu peux choisir un nouveau mot de passe ici. Le lien fonctionne une seule fois, pendant une heure.\n\n{link}\n\nTu n’as rien demandé ? Alors rien n’a changé, et tu peux supprimer ce message.',
  },
  es: {
    subject: 'Elige una nueva contraseña para Ruvo',
    text: 'Hola, {name}:\n\nAquí puedes elegir una nueva contraseña. El enlace funciona una sola vez, durante una hora.\n\n{link}\n\n¿No lo has pedido tú? Entonces no ha cambiado nada y puedes borrar este mensaje.',
  },
  pt: {
    subject: 'Escolha uma nova palavra-passe para o Ruvo',
    text: 'Olá, {name}!\n\nAqui pode escolher uma nova palavra-passe. O link funciona uma única vez, durante uma hora.\n\n{link}\n\nNão fez este pedido? Então nada mudou e pode apagar esta mensagem.',
  },
  pl: {
    subject: 'Wybierz nowe hasło do Ruvo',
    text: 'Cześć, {name}!\n\nTutaj możesz wybrać nowe hasło. Link działa jeden raz, przez godzinę.\n\n{link}\n\nTo nie twoja prośba? W takim razie nic się nie zmieniło i możesz usunąć tę wiadomość.',
  },
}

/** Mails a link when the address has an account. The caller doesn't wait for it, so its time tells nothing. */
export async function sendReset(services: Services, email: string) {
  const { db, config, mail } = services
  // Checked before the lookup, so the limit applies to addresses without an account too. Going
  // over it ends quietly, just like an unknown or blocked account.
  if (!await withinLimit(services, 'resetByEmail', email)) return
  const [user] = await db.select({ id: users.id, name: users.displayName }).from(users)
    .where(and(eq(users.email, email), isNull(users.blockedAt)))
  if (!user) return

  const token = newToken()
  // The row is stored before the mail goes out, so the link already works when it arrives.
  await db.insert(passwordResets).values({ userId: user.id, tokenHash: hashToken(token) })
  // Falls back to English if no locale is found for the reader.
  const { subject, text } = texts[await localeOf(db, user.id) ?? 'en']
  const link = `${config.webOrigin}/reset-password?token=${token}`
  await mail.send({ to: email, subject, text: fill(text, { name: user.name, link }) })
}

interface From { reader: Reader | null, address: string }

export async function confirmReset(services: Services, { reader, address }: From, token: string, password: string) {
  const { db } = services
  // Used for both the select and the delete, with one cutoff computed here. A link from 10:00
  // works for a call that starts at 10:59, but no longer at 11:00 sharp.
  const isOpen = and(eq(passwordResets.tokenHash, hashToken(token)), gt(passwordResets.createdAt, ago(hour)))
  const [reset] = await db.select({ userId: passwordResets.userId }).from(passwordResets).where(isOpen)
  if (!reset) throw new ApiError('invalid_token', 'token')

  // Hashing waits until the token is found, so a wrong token costs no hash, and it finishes before
  // the transaction opens.
  const hash = await hashPassword(password)
  await db.transaction(async tx => {
    // Of two calls with one link, the second finds it used.
    const used = await tx.delete(passwordResets).where(isOpen).returning({ userId: passwordResets.userId })
    if (!used.length) throw new ApiError('invalid_token', 'token')
    // For a guest the session ID is undefined, so no session of the account is spared.
    await setPassword(tx, reset.userId, hash, reader?.sessionId)
  })
  // Comes after the commit, so a failed reset leaves the record of wrong passwords as it was.
  await forgetWrongPasswords(services, reset.userId, address)
}

export async function forgetOldResets({ db }: Services) {
  await db.delete(passwordResets).where(lt(passwordResets.createdAt, ago(hour)))
}
