/** The footer of the account pages. It isn't translated, since both lines belong to whoever runs the service. */
export const footer = {
  copyright: "© 2027 Corvane",
  email: "hello@corvane.example",
};
