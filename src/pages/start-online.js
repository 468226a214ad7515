window.addEventListener('load', () => setTimeout(() => Client.createApp()));
window.addEventListener('beforeunload', () => Client.mainFrame?.onTerminate());
