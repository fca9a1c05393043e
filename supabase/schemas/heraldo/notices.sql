-- Tells everyone who works on a workspace's mail, each as they want to hear of it. What comes by the dozen is one notice
-- an hour: its title names the count as "%s".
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

-- When somebody gets their mail, if something happens now. Their time zone is the one that they chose for other notices, else
-- the workspace's.
create or replace function app.heraldo_mail_time(p_user_id uuid, p_workspace_id uuid, p_frequency text) returns timestamptz
language sql stable security definer set search_path = '' as $$
  select case p_frequency when 'off' then null when 'hourly' then date_trunc('hour', now()) + interval '1 hour'
    else app.mail_time(jsonb_populate_record(null::public.inkseal_notification_preferences, jsonb_build_object('digest_frequency', p_frequency,
      'timezone', coalesce((select timezone from public.inkseal_notification_preferences where user_id = p_user_id limit 1), app.workspace_zone(p_workspace_id))))) end
$$;

-- ---------------------------------------------------------------- alerts

-- A rate of the last day in per cent, or null while too little was sent. Who opens and clicks shows only after some hours.
create or replace function app.heraldo_rate(p_workspace_id uuid, p_metric text) returns numeric
language sql stable security definer set search_path = '' as $$
  select case when sum(sent) >= 20 then round(100.0 * case p_metric
      when 'bounce_rate' then sum(bounced) when 'complaint_rate' then sum(complained) when 'unsubscribe_rate' then sum(unsubscribed)
      when 'delivery_rate' then sum(delivered) when 'open_rate' then sum(opened) when 'click_rate' then sum(clicked) end / sum(sent), 2) end
  from public.heraldo_counts, (select case when p_metric in ('open_rate', 'click_rate') then interval '6 hours' else interval '0' end as hours) late
  where workspace_id = p_workspace_id and at > now() - interval '1 day' - hours and at <= now() - hours
$$;

-- Compares each rule with what was sent, and raises what it finds.
create or replace function public.heraldo_check_alerts(p_workspace_id uuid) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_rule public.heraldo_alert_rules;
  v_value numeric;
  v_label text;
begin
  for v_rule in
    select * from public.heraldo_alert_rules where workspace_id = p_workspace_id and is_enabled
      and coalesce(last_triggered_at <= now() - cooldown_minutes * interval '1 minute', true) order by created_at for update
  loop
    v_value := app.heraldo_rate(p_workspace_id, v_rule.metric);
    continue when v_value is null or not case v_rule.condition when 'above' then v_value > v_rule.threshold else v_value < v_rule.threshold end;
    v_label := initcap(replace(v_rule.metric, '_', ' '));
    insert into public.heraldo_alert_notifications (workspace_id, severity, metric, title, message, current_value, threshold_value)
    values (p_workspace_id, v_rule.severity, v_rule.metric, v_rule.name,
      format('%s is at %s%% of what was sent within a day, %s the %s%% that you set.', v_label, v_value, v_rule.condition, v_rule.threshold), v_value, v_rule.threshold);
    update public.heraldo_alert_rules set last_triggered_at = now() where id = v_rule.id;
    if v_rule.metric in ('bounce_rate', 'complaint_rate') then
      perform app.heraldo_notify(p_workspace_id, replace(v_rule.metric, 'rate', 'threshold'), v_rule.name, format('%s: %s%%', v_label, v_value));
    end if;
  end loop;
  perform app.heraldo_plan_alerts(p_workspace_id, now() + interval '10 minutes');
end $$;
select app.offer('public.heraldo_check_alerts(uuid)', 'service_role');

-- Looks again for as long as there is a rule, and something was sent within a day.
create or replace function app.heraldo_plan_alerts(p_workspace_id uuid, p_at timestamptz) returns void
language sql security definer set search_path = '' as $$
  select public.schedule_work('heraldo-alerts', jsonb_build_object('workspace_id', p_workspace_id, 'lane', 'alerts ' || p_workspace_id), p_at)
  where exists (select from public.heraldo_alert_rules where workspace_id = p_workspace_id and is_enabled)
    and exists (select from public.heraldo_counts where workspace_id = p_workspace_id and at > now() - interval '1 day')
    and not exists (select from public.due_work where kind = 'heraldo-alerts' and lane = 'alerts ' || p_workspace_id and status = 'waiting')
$$;

create or replace function app.heraldo_follow_rule() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  perform app.heraldo_plan_alerts(new.workspace_id, now());
  return null;
end $$;

create or replace function app.heraldo_follow_sending() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  perform app.heraldo_plan_alerts(workspace_id, now() + interval '2 minutes') from (select distinct workspace_id from after) w;
  return null;
end $$;

-- Every workspace begins with the two alerts that save a sender's good name.
create or replace function app.heraldo_first_rules() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  insert into public.heraldo_alert_rules (workspace_id, name, metric, threshold, severity, cooldown_minutes) values
    (new.workspace_id, 'Many mails bounce', 'bounce_rate', 5, 'critical', 720),
    (new.workspace_id, 'Readers report spam', 'complaint_rate', 0.3, 'critical', 720);
  return null;
end $$;

-- ---------------------------------------------------------------- each day

-- Milestones, and what the last week or month brought: whatever came due since the last day whose figures were known, so
-- that a machine that was off on a Monday tells on Tuesday.
create or replace function app.heraldo_report(p_workspace_id uuid, p_known_until date) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_zone constant text := app.workspace_zone(p_workspace_id);
  v_today constant date := (now() at time zone v_zone)::date;
  v_known_until constant date := coalesce(p_known_until, v_today - 2);
  v_now int;
  v_before int;
  v_mark int;
  v_period record;
begin
  select max(total_subscribers) filter (where date = v_today - 1), max(total_subscribers) filter (where date = v_known_until) into v_now, v_before
  from public.heraldo_subscriber_daily_stats where workspace_id = p_workspace_id;
  select max(mark) into v_mark from unnest('{100,500,1000,5000,10000,50000,100000,500000,1000000}'::int[]) mark where mark <= v_now and mark > v_before;
  if v_mark is not null then
    perform app.heraldo_notify(p_workspace_id, 'subscriber_milestone', format('You have %s readers', to_char(v_mark, 'FM9,999,999')));
  end if;

  for v_period in
    select event, title, (until - length)::date as since, until
    from (values ('weekly_digest', 'Last week', interval '7 days', date_trunc('week', v_today::timestamp)::date),
      ('monthly_report', 'Last month', interval '1 month', date_trunc('month', v_today::timestamp)::date)) t (event, title, length, until)
    where until > v_known_until + 1
  loop
    perform app.heraldo_notify(p_workspace_id, v_period.event, format('%s: %s mails sent', v_period.title, to_char(sum(sent), 'FM999,999,999')),
      format('%s campaigns. %s%% were opened, %s%% clicked, %s%% bounced; %s readers left.', count(distinct campaign_id),
        round(100.0 * sum(opened) / greatest(sum(delivered), 1), 1), round(100.0 * sum(clicked) / greatest(sum(delivered), 1), 1), round(100.0 * sum(bounced) / sum(sent), 1), sum(unsubscribed)))
    from public.heraldo_counts where workspace_id = p_workspace_id and at >= v_period.since::timestamp at time zone v_zone
      and at < v_period.until::timestamp at time zone v_zone having sum(sent) > 0;
  end loop;
end $$;
