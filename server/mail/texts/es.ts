/*
 * Supplies the Spanish wording of the mails and of the page that switches them off. It has the
 * shape of the other languages, so code that builds a mail needs no case for Spanish; the
 * differences in grammar stay within the strings and the lists of plural forms.
 */
import type { Texts } from './index'

/**
 * `authorReleases.text` has two forms here, since “publicado” has to agree with the number of
 * books. Spanish plural rules have a category of their own for numbers such as 1,000,000.
 * `pluralize` has no entry for it and takes the last form, so two forms are enough. Keep the
 * general plural last.
 */
export const es: Texts = {
  greeting: 'Hola, {name}:',
  passwordReset: {
    subject: 'Elige una nueva contraseña para Ruvo',
    text: 'Aquí puedes elegir una nueva contraseña. El enlace funciona una sola vez, durante una hora.',
    unasked: '¿No lo has pedido tú? Entonces no ha cambiado nada y puedes borrar este mensaje.',
  },
  switchOff: '¿Prefieres no recibir mensajes como este? Desactívalos aquí:',
  offPage: {
    title: '¿Desactivar estos mensajes?',
    button: 'Desactivar',
    done: 'Listo. Ya no recibirás mensajes de este tipo.',
  },
  reminderEnabled: {
    subject: ['Es hora de leer unas páginas'],
    text: ['El sello de hoy aún te espera. ¿Lees un ratito?'],
  },
  streakRisk: {
    subject: ['Tu racha está en peligro'],
    text: ['Tu racha acaba de empezar.', 'Llevas {n} días seguidos leyendo.'],
    weeks: ['Tu racha acaba de empezar.', 'Llevas {n} semanas seguidas leyendo.'],
    minutesLeft: [
      'Lee un minuto más antes de medianoche para mantener tu racha.',
      'Lee {n} minutos más antes de medianoche para mantener tu racha.',
    ],
  },
  friendRequests: {
    subject: ['Tienes una solicitud de amistad', 'Tienes {n} solicitudes de amistad'],
    text: ['Alguien quiere compartir lecturas contigo:', '{n} personas quieren compartir lecturas contigo:'],
  },
  buddyClub: {
    subject: ['Novedades de tus lecturas conjuntas y clubes'],
    text: ['Esto es lo que te has perdido:'],
    readInvitation: '{name} te invita a una lectura conjunta: {title}',
    clubInvitation: '{name} te invita a un club: {club}',
    nextBook: '{club}: el próximo libro es {title}',
    messages: ['{title}: {n} mensaje nuevo', '{title}: {n} mensajes nuevos'],
  },
  achievements: {
    subject: ['Tienes una insignia nueva', 'Tienes {n} insignias nuevas'],
    text: ['Mira lo que has conseguido:'],
  },
  authorReleases: {
    subject: ['Libro nuevo de alguien a quien sigues', 'Libros nuevos de gente a la que sigues'],
    text: ['Recién publicado:', 'Recién publicados:'],
  },
}
