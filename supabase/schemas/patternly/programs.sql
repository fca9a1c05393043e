-- Makes a webhook and gives the secret that its messages are signed with, this once.
create or replace function public.patternly_make_webhook(p_workspace_id uuid, p_name text, p_url text, p_events text[]) returns text
language plpgsql security definer set search_path = '' as $$
declare v_secret constant text := 'whsec_' || replace(gen_random_uuid()::text || gen_random_uuid()::text, '-', '');
begin
  if not p_workspace_id = any (app.my_workspaces('admin')) then
    raise exception 'Only an admin can make webhooks.' using errcode = '42501';
  end if;
  insert into public.patternly_webhooks (workspace_id, name, url, events, secret, created_by)
  values (p_workspace_id, trim(p_name), trim(p_url), p_events, v_secret, auth.uid());
  return v_secret;
end $$;
select app.offer('public.patternly_make_webhook(uuid,text,text,text[])', 'authenticated');

-- What a notice of the templates is about, as people choose what reaches them and how.
create or replace function app.patternly_notice_kind(p_event text) returns text language sql immutable set search_path = '' as $$
  select case
    when p_event = 'approval_requested' then 'review_requested'
    when p_event like 'approv%' or p_event in ('rejected', 'changes_requested') then 'review_decided'
    when p_event in ('completed', 'failed') then 'list_finished'
    when p_event in ('published', 'publishing_refused', 'publishing_ended') then 'published'
    else p_event end
$$;

-- Each person hears in the app, by e-mail a few minutes later unless they have read it by then, both, or not at all.
create or replace function app.patternly_weigh_notice() returns trigger language plpgsql security definer set search_path = '' as $$
declare v public.patternly_notification_preferences;
begin
  select * into v from public.patternly_notification_preferences
  where user_id = new.user_id and event_type = app.patternly_notice_kind(new.event);
  if v.user_id is null then return new; end if;
  if v.email then
    perform public.schedule_work('patternly-notice-mail', jsonb_build_object('notice_id', new.id), now() + interval '3 minutes');
  elsif not v.in_app then return null;
  end if;
  -- It stays to be mailed, out of sight.
  if not v.in_app then new.snoozed_until := '9999-12-31'; end if;
  return new;
end $$;
