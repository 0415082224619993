/** Every service that the server answers. */
import './chat.ts';
import './feed.ts';
import './community.ts';
import './login.ts';
import './branches.ts';
import './ledger.ts';
import './notices.ts';
import './people.ts';
import './home.ts';
import './classes.ts';
import './sessions.ts';
import './calendar.ts';
import './drive.ts';
import './meetings.ts';
import './logins.ts';
import './messages.ts';
import './suggestions.ts';
