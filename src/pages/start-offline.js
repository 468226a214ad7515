window.addEventListener('load', () => Client.Proxy.createProxy());
window.addEventListener('beforeunload', () => Client.mainFrame?.onTerminate());
