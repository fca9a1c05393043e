-- Their settings have an id by now, which stays with their workspace.
select app.keep_former('public.examora_settings');
