const peer = { target: 'http://localhost:4210', secure: false };

/** The page's own address answers as a server, so that a new browser finds the development peer by itself. */
export default {
  '/graphql': { ...peer, ws: true },
  '/api': peer,
};
