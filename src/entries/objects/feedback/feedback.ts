import { FeedbackTools } from '../../../client/feedback/popup.ts';
import { Client } from '../../../client/runtime/namespace.ts';

/** The frame makes one each time when it hears whether feedback is on. */
Client['feedbackClient'] = FeedbackTools;
