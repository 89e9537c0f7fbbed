/*
 * Supplies the Portuguese wording of the mails and of the page that switches them off. It
 * addresses the reader formally (“Escolha”, “a sua sequência”), whereas the German, French,
 * Spanish and Dutch texts use the familiar form, so new sentences should keep to that.
 */
import type { Texts } from './index'

/**
 * The rules for the locale `pt` count 0 as singular, so `pluralize` takes the first form for 0 and
 * 1: a count of 0 would give “Tem um pedido de amizade”. From 2 on it takes the last one, as in
 * “Tem 2 pedidos de amizade”. `authorReleases.text` has two forms because “Acabado” agrees with
 * the number of books.
 */
export const pt: Texts = {
  greeting: 'Olá, {name}!',
  passwordReset: {
    subject: 'Escolha uma nova palavra-passe para o Ruvo',
    text: 'Aqui pode escolher uma nova palavra-passe. O link funciona uma única vez, durante uma hora.',
    unasked: 'Não fez este pedido? Então nada mudou e pode apagar esta mensagem.',
  },
  switchOff: 'Prefere não receber mensagens como esta? Pode desligá-las aqui:',
  offPage: {
    title: 'Desligar estas mensagens?',
    button: 'Desligar',
    done: 'Já está. Não vai receber mais mensagens deste tipo.',
  },
  reminderEnabled: {
    subject: ['Está na hora de ler umas páginas'],
    text: ['O carimbo de hoje ainda está à sua espera. Vamos ler um pouco?'],
  },
  streakRisk: {
    subject: ['A sua sequência está em risco'],
    text: ['A sua sequência ainda agora começou.', 'Já lê há {n} dias seguidos.'],
    weeks: ['A sua sequência ainda agora começou.', 'Já lê há {n} semanas seguidas.'],
    minutesLeft: [
      'Leia mais um minuto antes da meia-noite para manter a sua sequência.',
      'Leia mais {n} minutos antes da meia-noite para manter a sua sequência.',
    ],
  },
  friendRequests: {
    subject: ['Tem um pedido de amizade', 'Tem {n} pedidos de amizade'],
    text: ['Há alguém que quer ler na sua companhia:', 'Há {n} pessoas que querem ler na sua companhia:'],
  },
  buddyClub: {
    subject: ['Novidades das suas buddy reads e dos seus clubes'],
    text: ['Eis o que perdeu:'],
    readInvitation: 'Convite de {name} para uma buddy read: {title}',
    clubInvitation: 'Convite de {name} para um clube: {club}',
    nextBook: '{club}: o próximo livro é {title}',
    messages: ['{title}: {n} mensagem nova', '{title}: {n} mensagens novas'],
  },
  achievements: {
    subject: ['Tem uma medalha nova', 'Tem {n} medalhas novas'],
    text: ['Veja o que conquistou:'],
  },
  authorReleases: {
    subject: ['Livro novo de um autor que segue', 'Livros novos de autores que segue'],
    text: ['Acabado de sair:', 'Acabados de sair:'],
  },
}
