import '../../../client/wrappers/chat-bot/chat-view.ts';
