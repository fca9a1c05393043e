-- Writes the figures of a report's campaigns, as they are now.
create or replace function app.heraldo_write_report(p_report public.heraldo_reports) returns void
language plpgsql security definer set search_path = '' as $$
declare v_data jsonb;
begin
  with campaign as (
    select c.id, c.name, c.status, c.type, c.channel, c.sent_at, c.created_at, coalesce(f.sent, 0) as sent, coalesce(f.delivered, 0) as delivered, coalesce(f.opened, 0) as opened,
      coalesce(f.clicked, 0) as clicked, coalesce(f.bounced, 0) as bounced, coalesce(f.unsubscribed, 0) as unsubscribed
    from public.heraldo_campaigns c
    left join public.heraldo_figures(p_report.workspace_id, nullif(p_report.campaign_ids, '{}'), p_report.date_range_start, p_report.date_range_end) f on f.campaign_id = c.id
    where c.workspace_id = p_report.workspace_id and (p_report.campaign_ids = '{}' or c.id = any (p_report.campaign_ids))
      and (f.sent > 0 or p_report.date_range_start is null and p_report.date_range_end is null)
    order by c.created_at desc limit 500
  ), total as (
    select coalesce(sum(sent), 0) as sent, coalesce(sum(delivered), 0) as delivered, coalesce(sum(opened), 0) as opened, coalesce(sum(clicked), 0) as clicked,
      coalesce(sum(bounced), 0) as bounced, coalesce(sum(unsubscribed), 0) as unsubscribed from campaign
  )
  select jsonb_build_object('generated_at', now(),
    'campaigns', (select coalesce(jsonb_agg(to_jsonb(c) - 'created_at' || app.heraldo_rates(c.sent, c.delivered, c.opened, c.clicked, c.bounced) order by c.created_at desc), '[]') from campaign c),
    'readers', app.heraldo_readers_at(p_report.workspace_id, p_report.date_range_end),
    'revenue', (select coalesce(jsonb_agg(r), '[]') from (
      select c.currency, sum(app.heraldo_kept(c.last_touch, e)) as amount from public.heraldo_credits c join public.heraldo_events e on e.id = c.event_id
      where c.workspace_id = p_report.workspace_id and (p_report.campaign_ids = '{}' or c.campaign_id = any (p_report.campaign_ids))
        and coalesce(c.occurred_at >= p_report.date_range_start, true) and coalesce(c.occurred_at < p_report.date_range_end, true) group by 1 order by 1) r),
    'totals', (select to_jsonb(t) || app.heraldo_rates(t.sent, t.delivered, t.opened, t.clicked, t.bounced) from total t)) into v_data;
  update public.heraldo_reports set generated_data = v_data, last_generated_at = now() where id = p_report.id;
end $$;

-- The whole list at the end of a span of days: as it was counted last, or as it was written down on a day that is over.
create or replace function app.heraldo_readers_at(p_workspace_id uuid, p_end timestamptz) returns jsonb
language sql stable security definer set search_path = '' as $$
  with day as (
    select (now() at time zone zone)::date as today, ((p_end - interval '1 second') at time zone zone)::date as last from app.workspace_zone(p_workspace_id) zone
  )
  select case when last < today then jsonb_build_object(
      'subscribers', (select total_subscribers from public.heraldo_list_days(p_workspace_id, today - last) d where d.date = last),
      'engagement_score', (select engagement_score from public.heraldo_subscriber_daily_stats where workspace_id = p_workspace_id and date = last))
    else (select jsonb_build_object('subscribers', (select sum((stage ->> 'count')::int - (stage ->> 'left')::int) from jsonb_array_elements(figures -> 'stages') stage),
      'engagement_score', figures #> '{grades,average}') from public.heraldo_audience_figures where workspace_id = p_workspace_id) end
  from day
$$;

create or replace function app.heraldo_rates(p_sent bigint, p_delivered bigint, p_opened bigint, p_clicked bigint, p_bounced bigint) returns jsonb
language sql immutable set search_path = '' as $$
  select jsonb_build_object('open_rate', round(p_opened * 100.0 / greatest(p_delivered, 1), 1), 'click_rate', round(p_clicked * 100.0 / greatest(p_delivered, 1), 1),
    'bounce_rate', round(p_bounced * 100.0 / greatest(p_sent, 1), 1))
$$;

create or replace function public.heraldo_generate_report(p_id uuid) returns void
language plpgsql security definer set search_path = '' as $$
declare v_report public.heraldo_reports;
begin
  select * into v_report from public.heraldo_reports where id = p_id and workspace_id = any (app.my_workspaces('editor'));
  if not found then raise exception 'Only editors of this workspace can do that.' using errcode = '42501'; end if;
  perform app.heraldo_write_report(v_report);
end $$;
select app.offer('public.heraldo_generate_report(uuid)', 'authenticated');

-- The next morning that a schedule names, by the workspace's clock.
create or replace function app.heraldo_next_report(p_report public.heraldo_reports) returns timestamptz
language sql stable set search_path = '' as $$
  select min(day + interval '8 hours') at time zone zone
  from app.workspace_zone(p_report.workspace_id) zone, generate_series(date_trunc('day', now() at time zone zone), date_trunc('day', now() at time zone zone) + interval '32 days', interval '1 day') day
  where day + interval '8 hours' > now() at time zone zone and case p_report.schedule_cron
    when '0 8 * * 1' then extract(isodow from day) = 1 when '0 8 1 * *' then extract(day from day) = 1 else true end
  group by zone
$$;

create or replace function app.heraldo_plan_report() returns trigger
language plpgsql security definer set search_path = '' as $$
declare v_at constant timestamptz := app.heraldo_next_report(new);
begin
  perform public.schedule_work('heraldo-report', jsonb_build_object('report_id', new.id), v_at, new.id || ' ' || v_at)
  where new.is_scheduled and new.schedule_cron is not null;
  return null;
end $$;

-- A report's morning has come: its figures are renewed, and the next one is planned by writing them.
create or replace function public.heraldo_renew_report(p_id uuid) returns void
language sql security definer set search_path = '' as $$
  select app.heraldo_write_report(r) from public.heraldo_reports r where id = p_id and is_scheduled
$$;
select app.offer('public.heraldo_renew_report(uuid)', 'service_role');

-- ---------------------------------------------------------------- files

-- Has an export written. Each reads through everything there is, so that nobody has hundreds written at once.
create or replace function app.heraldo_plan_export() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  if (select count(*) from public.heraldo_exports where workspace_id = new.workspace_id and status in ('pending', 'processing')) > 10 then
    raise exception 'Ten files are being written already. Wait until they are done.' using errcode = 'PT409';
  end if;
  perform public.schedule_work('heraldo-export', jsonb_build_object('export_id', new.id), now(), new.id::text);
  return null;
end $$;

create or replace function app.heraldo_fail_export(p_export_id uuid, p_reason text) returns void language sql security definer set search_path = '' as $$
  update public.heraldo_exports set status = 'failed', error_message = p_reason where id = p_export_id and status in ('pending', 'processing')
$$;

-- An export holds what is known of thousands. Its file goes with it, whoever deletes it: in a minute, when also whoever
-- was still writing it has noticed.
create or replace function app.heraldo_drop_export() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  perform public.schedule_work('heraldo-remove-export', jsonb_build_object('folder', old.workspace_id || '/' || old.id), now() + interval '1 minute');
  return null;
end $$;

-- The next rows of an export after the last one that was written, each with its place.
create or replace function public.heraldo_export_rows(p_id uuid, p_after text default '', p_most int default 2000) returns table (place text, item jsonb)
language plpgsql stable set search_path = '' as $$
declare
  v public.heraldo_exports;
  v_segment public.heraldo_segments;
  v_reader constant text := nullif(split_part(p_after, ' ', 2), '');
begin
  select * into strict v from public.heraldo_exports where id = p_id;
  case v.export_type
    when 'subscribers' then return query
      select r.id::text, (
        select coalesce(jsonb_object_agg(f.name, coalesce(r.custom_fields -> f.name, '""')), '{}') from public.heraldo_custom_fields f where f.workspace_id = v.workspace_id
      ) || jsonb_build_object('email', email, 'first_name', first_name, 'last_name', last_name, 'phone', phone, 'tags', array_to_string(tags, ', '),
        'engagement_score', engagement_score, 'lifecycle_stage', lifecycle_stage, 'source', source, 'subscribed_at', subscribed_at, 'unsubscribed_at', unsubscribed_at)
      from public.heraldo_subscribers r where workspace_id = v.workspace_id and r.id > coalesce(nullif(p_after, '')::uuid, '00000000-0000-0000-0000-000000000000') order by r.id limit p_most;
    when 'campaigns' then return query
      select c.id::text, jsonb_build_object('name', c.name, 'subject', c.subject, 'status', c.status, 'type', c.type, 'channel', c.channel, 'sent_at', c.sent_at, 'sent', coalesce(f.sent, 0),
        'delivered', coalesce(f.delivered, 0), 'opened', coalesce(f.opened, 0), 'clicked', coalesce(f.clicked, 0), 'bounced', coalesce(f.bounced, 0), 'unsubscribed', coalesce(f.unsubscribed, 0))
      from public.heraldo_campaigns c left join public.heraldo_figures(v.workspace_id) f on f.campaign_id = c.id
      where c.workspace_id = v.workspace_id and c.id > coalesce(nullif(p_after, '')::uuid, '00000000-0000-0000-0000-000000000000') order by c.id limit p_most;
    when 'sends' then return query
      select s.sent_at || ' ' || s.id, jsonb_build_object('email', s.email, 'campaign', c.name, 'status', s.status, 'sent_at', s.sent_at, 'delivered_at', s.delivered_at,
        'opened_at', s.opened_at, 'clicked_at', s.clicked_at, 'bounced_at', s.bounced_at, 'bounce_type', s.bounce_type, 'unsubscribed_at', s.unsubscribed_at)
      from public.heraldo_sends s join public.heraldo_campaigns c on c.id = s.campaign_id
      where s.workspace_id = v.workspace_id and (s.sent_at, s.id) > (case when p_after = '' then '-infinity' else left(p_after, -37) end::timestamptz,
        case when p_after = '' then '00000000-0000-0000-0000-000000000000' else right(p_after, 36) end::uuid) order by s.sent_at, s.id limit p_most;
    when 'audiences' then return query
      select a.id::text, jsonb_build_object('name', name, 'description', description, 'subscriber_count', subscriber_count, 'double_optin', double_optin, 'created_at', a.created_at)
      from public.heraldo_audiences a where workspace_id = v.workspace_id and a.id > coalesce(nullif(p_after, '')::uuid, '00000000-0000-0000-0000-000000000000') order by a.id limit p_most;
    when 'segments' then
      -- One after the other, each with those who are in it.
      for v_segment in
        select * from public.heraldo_segments g where workspace_id = v.workspace_id
          and g.id >= coalesce(nullif(split_part(p_after, ' ', 1), '')::uuid, '00000000-0000-0000-0000-000000000000') order by g.id
      loop
        return query execute format($f$
          select $1 || ' ' || r.id, jsonb_build_object('segment', $2::text, 'conditions', $3::text, 'email', r.email, 'first_name', r.first_name, 'last_name', r.last_name)
          from public.heraldo_subscribers r where r.workspace_id = $4 and r.unsubscribed_at is null and r.id > $5 and %s order by r.id limit $6 $f$,
          app.filter_sql('public.heraldo_subscribers', v_segment.conditions))
          using v_segment.id::text, v_segment.name, v_segment.conditions::text, v.workspace_id,
            case when v_segment.id::text = split_part(p_after, ' ', 1) then v_reader else '00000000-0000-0000-0000-000000000000' end::uuid, p_most;
        if found then return; end if;
      end loop;
  end case;
end $$;
select app.offer('public.heraldo_export_rows(uuid,text,integer)', 'service_role');
