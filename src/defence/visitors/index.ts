// Loads the visits of two figures of folklore: the Saci, who steals animals, and the headless mule, who sets fires.
import './saci/visit';
import './mule/visit';
