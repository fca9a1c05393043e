-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
drop function app.heraldo_mail_time(uuid,text);

create or replace function app.heraldo_notify(
  p_workspace_id uuid, p_event text, p_title text, p_detail text default null, p_campaign_id uuid default null, p_count int default null
) returns void language plpgsql security definer set search_path = '' as $$
declare
  v record;
  v_known public.heraldo_notifications;
  v_title constant text := case when p_count is null then p_title else format(p_title, p_count) end;
  v_reaches_programs boolean := false;
begin
  for v in
    select m.user_id, coalesce(p.in_app_enabled, app.setting('heraldo', '{}', p_event, 'in_app')::boolean, true) as in_app,
      coalesce(p.email_enabled, app.setting('heraldo', '{}', p_event, 'email')::boolean, false) as by_mail,
      coalesce(p.webhook_enabled, false) as to_programs, coalesce(p.digest_frequency, 'instant') as frequency
    from public.workspace_members m left join public.heraldo_notification_preferences p
      on p.workspace_id = m.workspace_id and p.user_id = m.user_id and p.event_key = p_event
    where m.workspace_id = p_workspace_id and app.role_rank(m.role) >= 2 and not coalesce(p.is_muted, false)
  loop
    v_reaches_programs := v_reaches_programs or v.to_programs;
    continue when not v.in_app and not v.by_mail;
    if p_count is not null then
      update public.heraldo_notifications set count = count + p_count, title = format(p_title, count + p_count)
      where id = (select id from public.heraldo_notifications where user_id = v.user_id and workspace_id = p_workspace_id and kind = p_event
        and detail is not distinct from p_detail and not is_read and mailed_at is null and created_at > now() - interval '1 hour' order by created_at desc limit 1)
      returning * into v_known;
      continue when found;
    end if;
    insert into public.heraldo_notifications (user_id, workspace_id, kind, title, detail, campaign_id, count, is_shown, mail_at)
    values (v.user_id, p_workspace_id, p_event, v_title, p_detail, p_campaign_id,
      coalesce(p_count, 1), v.in_app, case when v.by_mail then app.heraldo_mail_time(v.user_id, p_workspace_id, v.frequency) end)
    returning * into v_known;
    if v_known.mail_at is not null then
      -- Whatever is due for one person at the same time goes out as one letter.
      perform public.schedule_work('heraldo-notice-mail', jsonb_build_object('user_id', v.user_id, 'lane', v.user_id), v_known.mail_at,
        format('%s %s', v.user_id, v_known.mail_at));
    end if;
  end loop;
  if v_reaches_programs then
    perform app.queue_delivery('heraldo', p_workspace_id, id, 'notification', jsonb_build_object('event', p_event, 'title', v_title, 'detail', p_detail))
    from public.heraldo_webhook_endpoints where workspace_id = p_workspace_id and is_active;
  end if;
end $$;

create or replace function app.heraldo_mail_time(p_user_id uuid, p_workspace_id uuid, p_frequency text) returns timestamptz
language sql stable security definer set search_path = '' as $$
  select case p_frequency when 'off' then null when 'hourly' then date_trunc('hour', now()) + interval '1 hour'
    else app.mail_time(jsonb_populate_record(null::public.inkseal_notification_preferences, jsonb_build_object('digest_frequency', p_frequency,
      'timezone', coalesce((select timezone from public.inkseal_notification_preferences where user_id = p_user_id limit 1), app.workspace_zone(p_workspace_id))))) end
$$;
set check_function_bodies = on;
-- End of the functions.
