/** The footer of the account pages. Not translated: both lines belong to whoever runs the service. */
export const footer = {
  copyright: "© 2027 Corvane",
  email: "hello@corvane.example",
};
