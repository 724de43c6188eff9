/** The start page leads to the home screen and leaves no entry in the history. */
location.replace("app.html");
