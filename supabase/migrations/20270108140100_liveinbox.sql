-- What a list comes to is counted in another way: it is done anew when somebody looks.
delete from public.heraldo_audience_figures;

-- Since when a warm-up is judged: somebody who lets it go on has seen what was before.
alter table public.heraldo_warmup_plans add column judged_from timestamptz not null default now();
-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
drop function heraldo_domains(uuid);

drop function heraldo_read_histories(uuid,uuid,integer);

drop function heraldo_returns(uuid,text,timestamp with time zone);

drop function heraldo_daily(uuid);

drop function app.heraldo_run_rule(heraldo_engagement_rules);

drop function heraldo_sum_readers(uuid,text,jsonb);

drop function heraldo_activity_mix(uuid,integer);

drop function heraldo_engagement_matrix(uuid);

drop function app.heraldo_report(uuid);

create or replace function app.heraldo_keep_limit() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  if tg_op = 'INSERT' then
    perform app.heraldo_look_after_domains(new.workspace_id);
  elsif tg_op = 'DELETE' then
    update public.mail_senders set per_day = null where workspace_id = old.workspace_id and address = old.domain;
  elsif tg_op = 'UPDATE' and new.daily_send_limit is distinct from old.daily_send_limit then
    insert into public.mail_senders (workspace_id, address, per_day) values (new.workspace_id, new.domain, new.daily_send_limit)
    on conflict (workspace_id, address) do update set per_day = excluded.per_day;
    perform public.wake_mail();
  end if;
  return null;
end $$;

create or replace function app.heraldo_follow_plan() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  if tg_op = 'DELETE' then
    update public.heraldo_domain_reputation set warmup_status = 'warming' where plan_id = old.id and warmup_status = 'paused';
    perform app.heraldo_look_after_domains(old.workspace_id) from public.workspaces where id = old.workspace_id;
    return null;
  end if;
  insert into public.heraldo_domain_reputation (workspace_id, domain)
  select new.workspace_id, new.sender_domain where new.status = 'active' on conflict do nothing;
  if tg_op = 'UPDATE' and new.status = 'active' and old.status <> 'active' then
    update public.heraldo_warmup_plans set judged_from = now() where id = new.id;
  end if;
  perform app.heraldo_look_after_domains(new.workspace_id) where new.status <> 'draft';
  return null;
end $$;

create or replace function app.heraldo_warm_counts(p_workspace_id uuid, p_domain text, p_from timestamptz) returns jsonb
language sql stable set search_path = '' as $$
  select jsonb_build_object('sent', count(*), 'bounced', count(bounced_at), 'complained', count(complained_at))
  from public.heraldo_sends where workspace_id = p_workspace_id and sent_at >= p_from and campaign_id not in (
    select j.campaign_id from public.heraldo_send_jobs j join public.mailings m on m.id = j.id
    where j.workspace_id = p_workspace_id and split_part(lower(coalesce(m.from_email, '')), '@', 2) <> p_domain)
$$;

create or replace function public.heraldo_domains(p_workspace_id uuid) returns table (domain jsonb, plan jsonb, month jsonb, warm jsonb, today jsonb)
language sql stable set search_path = '' as $$
  select to_jsonb(d), to_jsonb(p), app.heraldo_domain_counts(d.workspace_id, d.domain, now() - interval '30 days'),
    app.heraldo_warm_counts(d.workspace_id, d.domain, greatest(coalesce(d.warmup_started_at, now()), p.judged_from, now() - interval '3 days')),
    app.heraldo_domain_counts(d.workspace_id, d.domain, date_trunc('day', now(), 'UTC'))
  from public.heraldo_domain_reputation d
  left join public.heraldo_warmup_plans p on p.workspace_id = d.workspace_id and p.sender_domain = d.domain and p.status in ('active', 'paused')
  where d.workspace_id = p_workspace_id order by d.created_at
$$;

select app.offer('public.heraldo_domains(uuid)', 'service_role');

create or replace function public.heraldo_figures(
  p_workspace_id uuid, p_campaign_ids uuid[] default null, p_from timestamptz default null, p_to timestamptz default null,
  p_by text default 'campaign', p_timezone text default null
) returns table (
  campaign_id uuid, day date, weekday int, hour int, sent int, delivered int, opened int, clicked int, bounced int, hard_bounced int,
  unsubscribed int, complained int, opens int, clicks int
) language sql stable set search_path = '' as $$
  with zone as materialized (select coalesce(p_timezone, app.workspace_zone(p_workspace_id)) as name)
  select case p_by when 'campaign' then c.campaign_id end, case p_by when 'day' then (at at time zone zone.name)::date end,
    case p_by when 'hour' then extract(dow from at at time zone zone.name)::int end, case p_by when 'hour' then extract(hour from at at time zone zone.name)::int end,
    sum(sent)::int, sum(delivered)::int, sum(opened)::int, sum(clicked)::int, sum(bounced)::int, sum(hard_bounced)::int,
    sum(unsubscribed)::int, sum(complained)::int, sum(opens)::int, sum(clicks)::int
  from public.heraldo_counts c cross join zone
  where workspace_id = p_workspace_id and (p_campaign_ids is null or c.campaign_id = any (p_campaign_ids))
    and (p_from is null or at >= p_from) and (p_to is null or at < p_to)
  group by 1, 2, 3, 4 order by 2, 3, 4, max(at) desc
$$;

select app.offer('public.heraldo_figures(uuid,uuid[],timestamp with time zone,timestamp with time zone,text,text)', 'authenticated');

create or replace function public.heraldo_list_shape(p_workspace_id uuid) returns jsonb
language sql stable set search_path = '' as $$
  select coalesce(jsonb_agg(to_jsonb(g) || jsonb_build_object('created_at', to_char(created_at, 'YYYY-MM'))), '[]') from (
    select avg(engagement_score)::float8 as engagement_score, case when bounce_type <> '' then 'bounced' end as bounce_type,
      date_trunc('month', created_at, 'UTC') at time zone 'UTC' as created_at, count(*)::int as readers
    from public.heraldo_subscribers where workspace_id = p_workspace_id group by floor(engagement_score / 10), 2, 3
  ) g
$$;

select app.offer('public.heraldo_list_shape(uuid)', 'authenticated');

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
        round(100.0 * sum(opened) / sum(sent), 1), round(100.0 * sum(clicked) / sum(sent), 1), round(100.0 * sum(bounced) / sum(sent), 1), sum(unsubscribed)))
    from public.heraldo_counts where workspace_id = p_workspace_id and at >= v_period.since::timestamp at time zone v_zone
      and at < v_period.until::timestamp at time zone v_zone having sum(sent) > 0;
  end loop;
end $$;

create or replace function public.heraldo_read_histories(p_workspace_id uuid, p_after uuid, p_most int default 500) returns table (
  id uuid, joined text, gone text, age float8, tags text[], unsubscribed_at timestamptz, lifecycle_stage text, sends int, opens int, clicks int, bounces int, leaves int,
  first_sent_at timestamptz, last_sent_at timestamptz, last_engaged_at timestamptz, frequency int, recent int, previous int, first_half numeric, second_half numeric,
  months text[], devices int
) language sql stable set search_path = '' as $$
  with zone as materialized (select app.workspace_zone(p_workspace_id) as name)
  select r.id, to_char(r.created_at at time zone zone.name, 'YYYY-MM'), to_char(r.unsubscribed_at at time zone zone.name, 'YYYY-MM'),
    greatest(extract(epoch from now() - r.created_at) / 86400, 0)::float8, r.tags, r.unsubscribed_at, r.lifecycle_stage, s.sends, s.opens, s.clicks, s.bounces, s.leaves, s.first_sent_at, s.last_sent_at, s.last_engaged_at,
    s.frequency, s.recent, s.previous, s.first_half, s.second_half, coalesce(s.months, '{}'),
    case when s.opens = 0 then 0 else (select count(distinct device)::int from public.heraldo_open_events o where o.subscriber_id = r.id and device <> 'Unknown') end
  from (
    select * from public.heraldo_subscribers where workspace_id = p_workspace_id and heraldo_subscribers.id > p_after order by heraldo_subscribers.id limit p_most
  ) r cross join zone cross join lateral (
    select count(*)::int as sends, count(opened_at)::int as opens, count(clicked_at)::int as clicks, count(bounced_at)::int as bounces,
      count(unsubscribed_at)::int as leaves, min(sent_at) as first_sent_at, max(sent_at) as last_sent_at, max(greatest(opened_at, clicked_at)) as last_engaged_at,
      count(*) filter (where sent_at > now() - interval '90 days' and coalesce(opened_at, clicked_at) is not null)::int as frequency,
      count(*) filter (where greatest(opened_at, clicked_at) > now() - interval '30 days')::int as recent,
      count(*) filter (where greatest(opened_at, clicked_at) between now() - interval '60 days' and now() - interval '30 days')::int as previous,
      avg((opened_at is not null)::int) filter (where place <= n / 2) as first_half, avg((opened_at is not null)::int) filter (where place > n / 2) as second_half,
      array_agg(distinct to_char(coalesce(opened_at, clicked_at) at time zone zone.name, 'YYYY-MM')) filter (where coalesce(opened_at, clicked_at) is not null) as months
    from (
      select *, row_number() over (order by sent_at, sends.id) as place, count(*) over () as n
      from public.heraldo_sends sends where subscriber_id = r.id and sent_at is not null
    ) own
  ) s order by r.id
$$;

select app.offer('public.heraldo_read_histories(uuid,uuid,integer)', 'service_role');

create or replace function public.heraldo_keep_audience(p_workspace_id uuid, p_figures jsonb) returns void
language sql set search_path = '' as $$
  insert into public.heraldo_audience_figures (workspace_id, figures) values (p_workspace_id, p_figures)
  on conflict (workspace_id) do update set figures = excluded.figures, counted_at = now()
$$;

select app.offer('public.heraldo_keep_audience(uuid,jsonb)', 'service_role');

create or replace function public.heraldo_freshen(p_workspace_id uuid) returns boolean
language plpgsql security definer set search_path = '' as $$
declare v_counted public.heraldo_audience_figures;
begin
  if p_workspace_id <> all (app.my_workspaces()) then raise exception 'You''re not a member of this workspace.' using errcode = '42501'; end if;
  select * into v_counted from public.heraldo_audience_figures where workspace_id = p_workspace_id;
  if v_counted.counted_at > now() - interval '1 hour' and (v_counted.figures #>> '{mails,readers}')::int / 10 >= (
    select count(*) from public.heraldo_subscribers where workspace_id = p_workspace_id and created_at > v_counted.counted_at
  ) then return false; end if;
  -- Once after each count, whoever looks.
  return public.schedule_work('heraldo-look', jsonb_build_object('workspace_id', p_workspace_id), now(),
    concat_ws(' ', p_workspace_id, v_counted.counted_at, date_bin('1 hour', now(), '2000-01-01Z')));
end $$;

select app.offer('public.heraldo_freshen(uuid)', 'authenticated');

create or replace function public.heraldo_rank_readers(
  p_workspace_id uuid, p_by text default 'score', p_group text default null, p_search text default '', p_from int default 0, p_most int default 100
) returns table (reader jsonb, total int) language plpgsql stable set search_path = '' as $$
declare
  v_search constant text := lower(trim(p_search));
  v_where text := 'f.workspace_id = $1 and f.grade is not null and ($2 is null or $2 in (f.grade, f.segment, f.risk_level))';
  v_total int;
begin
  if v_search <> '' then
    v_where := v_where || ' and f.subscriber_id = any (array(select r.id from public.heraldo_subscribers r where r.workspace_id = $1
      and strpos(lower(concat_ws('' '', r.email, r.first_name, r.last_name)), $3) > 0))';
  end if;
  execute format('select count(*) from public.heraldo_reader_figures f where %s', v_where) into v_total using p_workspace_id, p_group, v_search;
  return query execute format($f$
    select to_jsonb(f) - 'workspace_id' || jsonb_build_object('email', r.email, 'first_name', r.first_name, 'last_name', r.last_name), $6
    from (select f.subscriber_id, row_number() over () as place from (
      select f.subscriber_id from public.heraldo_reader_figures f where %s order by %s, f.subscriber_id offset $4 limit $5) f) page
    join public.heraldo_reader_figures f using (subscriber_id) join public.heraldo_subscribers r on r.id = f.subscriber_id order by page.place $f$,
    v_where, case p_by when 'risk' then 'f.risk desc nulls last' when 'frequency' then 'f.frequency desc' else 'f.score desc' end)
  using p_workspace_id, p_group, v_search, p_from, least(p_most, 500), v_total;
end $$;

select app.offer('public.heraldo_rank_readers(uuid,text,text,text,integer,integer)', 'authenticated');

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
    -- Of the whole list, as it was counted last.
    'readers', (select jsonb_build_object('subscribers', (select sum((stage ->> 'count')::int - (stage ->> 'left')::int) from jsonb_array_elements(figures -> 'stages') stage),
      'engagement_score', figures #> '{grades,average}') from public.heraldo_audience_figures where workspace_id = p_report.workspace_id),
    'revenue', (select coalesce(jsonb_agg(r), '[]') from (
      select currency, sum(last_touch) as amount from public.heraldo_credits c
      where workspace_id = p_report.workspace_id and (p_report.campaign_ids = '{}' or campaign_id = any (p_report.campaign_ids))
        and coalesce(occurred_at >= p_report.date_range_start, true) and coalesce(occurred_at < p_report.date_range_end, true) group by 1 order by 1) r),
    'totals', (select to_jsonb(t) || app.heraldo_rates(t.sent, t.delivered, t.opened, t.clicked, t.bounced) from total t)) into v_data;
  update public.heraldo_reports set generated_data = v_data, last_generated_at = now() where id = p_report.id;
end $$;

create or replace function public.heraldo_returns(p_workspace_id uuid, p_model text default 'last_touch', p_from timestamptz default null)
returns table (campaign_id uuid, month text, currency text, revenue numeric, purchases int, closed int) language sql stable set search_path = '' as $$
  with zone as materialized (select app.workspace_zone(p_workspace_id) as name)
  select c.campaign_id, to_char(occurred_at at time zone zone.name, 'YYYY-MM'), c.currency,
    sum(case p_model when 'first_touch' then first_touch when 'linear' then linear else last_touch end),
    count(*) filter (where case p_model when 'first_touch' then first_touch when 'linear' then linear else last_touch end > 0)::int, count(*) filter (where last_touch > 0)::int
  from public.heraldo_credits c cross join zone
  where workspace_id = p_workspace_id and (p_from is null or occurred_at >= p_from)
  group by 1, 2, 3 order by 2
$$;

select app.offer('public.heraldo_returns(uuid,text,timestamp with time zone)', 'authenticated');

create or replace function public.heraldo_run_rule(p_rule_id uuid) returns int
language plpgsql security definer set search_path = '' as $$
declare
  v_rule public.heraldo_engagement_rules;
  v_filter jsonb;
  v_ids uuid[];
begin
  select * into v_rule from public.heraldo_engagement_rules where id = p_rule_id and is_active;
  v_filter := jsonb_build_object('logic', 'and', 'conditions', jsonb_build_array(
    jsonb_build_object('field', v_rule.trigger_field, 'operator', v_rule.operator, 'value', v_rule.threshold)));
  -- One that is unfinished would act on everyone.
  if v_rule.id is null or app.filter_gap('public.heraldo_subscribers', v_filter) is not null then return 0; end if;
  execute format('select array(select r.id from public.heraldo_subscribers r where r.workspace_id = $1 and r.unsubscribed_at is null and %s
    and not exists (select from app.heraldo_rule_acts a where a.rule_id = $2 and a.subscriber_id = r.id
      and a.acted_at > now() - greatest($3 * interval ''1 day'', interval ''12 hours'')) limit 300)',
    app.filter_sql('public.heraldo_subscribers', v_filter)) into v_ids using v_rule.workspace_id, v_rule.id, least(v_rule.cooldown_days, 36500);
  update public.heraldo_subscribers set
    tags = case v_rule.action_type when 'add_tag' then array_remove(tags, v_rule.action_value) || v_rule.action_value
      when 'remove_tag' then array_remove(tags, v_rule.action_value) else tags end,
    lifecycle_stage = case v_rule.action_type when 'set_stage' then v_rule.action_value else lifecycle_stage end
  where id = any (v_ids);
  insert into app.heraldo_rule_acts (rule_id, subscriber_id) select v_rule.id, unnest(v_ids)
  on conflict (rule_id, subscriber_id) do update set acted_at = now();
  update public.heraldo_engagement_rules set last_run_at = now() where id = v_rule.id;
  return coalesce(array_length(v_ids, 1), 0);
end $$;

select app.offer('public.heraldo_run_rule(uuid)', 'service_role');

create or replace function public.heraldo_recount_segment(p_id uuid) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_segment public.heraldo_segments;
  v_count int;
begin
  select * into v_segment from public.heraldo_segments where id = p_id;
  execute format('select count(*) from public.heraldo_subscribers r where r.workspace_id = $1 and r.unsubscribed_at is null and %s',
    app.filter_sql('public.heraldo_subscribers', v_segment.conditions)) into v_count using v_segment.workspace_id;
  update public.heraldo_segments set match_count = v_count, last_refreshed_at = now() where id = p_id;
end $$;

select app.offer('public.heraldo_recount_segment(uuid)', 'service_role');

create or replace function public.heraldo_list_days(p_workspace_id uuid, p_days int default 30)
returns table (date date, total_subscribers int, new_subscribers int, unsubscribes int) language sql stable set search_path = '' as $$
  with day as materialized (
    select zone, today, greatest(today - p_days, since) as first
    from app.workspace_zone(p_workspace_id) zone, lateral (select (now() at time zone zone)::date as today, coalesce(
      (select max(date) + 1 from public.heraldo_subscriber_daily_stats where workspace_id = p_workspace_id),
      (select (min(created_at) at time zone zone)::date from public.heraldo_subscribers where workspace_id = p_workspace_id)) as since) d
    where since is not null
  ), moved as materialized (
    select (created_at at time zone zone)::date as date, count(*) as joined, 0 as gone
    from public.heraldo_subscribers, day where workspace_id = p_workspace_id and created_at >= first::timestamp at time zone zone group by 1
    union all
    -- Under no date stands who is still there.
    select case when unsubscribed_at is not null then greatest((unsubscribed_at at time zone zone)::date, first - 1) end, 0, count(*)
    from public.heraldo_subscribers, day where workspace_id = p_workspace_id group by 1
  ), counted as (
    select d::date as date, coalesce(sum(joined), 0) as joined, coalesce(sum(gone), 0) as gone
    from day, generate_series(first, today, interval '1 day') d left join moved on moved.date = d::date group by 1
  )
  select date, total_subscribers, new_subscribers, unsubscribes
  from public.heraldo_subscriber_daily_stats, day where workspace_id = p_workspace_id and date >= today - p_days
  union all
  select date, ((select coalesce(sum(gone), 0) from moved where moved.date is null)
    - coalesce(sum(joined - gone) over (order by date desc rows between unbounded preceding and 1 preceding), 0))::int, joined::int, gone::int
  from counted order by 1
$$;

select app.offer('public.heraldo_list_days(uuid,integer)', 'authenticated');

create or replace function public.heraldo_daily(p_workspace_id uuid) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_known_until constant date := (select max(date) from public.heraldo_subscriber_daily_stats where workspace_id = p_workspace_id);
begin
  insert into public.heraldo_subscriber_daily_stats (workspace_id, date, total_subscribers, new_subscribers, unsubscribes)
  select p_workspace_id, d.* from public.heraldo_list_days(p_workspace_id, 90) d
  where date < (now() at time zone app.workspace_zone(p_workspace_id))::date on conflict (workspace_id, date) do nothing;
  perform app.heraldo_report(p_workspace_id, v_known_until);
  -- Whoever never confirmed isn't waited for any longer.
  update public.heraldo_automation_contacts set status = 'exited'
  where workspace_id = p_workspace_id and status = 'waiting' and due_at is null and entered_at < now() - interval '30 days';
  delete from app.heraldo_visits where hour < now() - interval '30 days';
  delete from app.heraldo_message_fields where created_at < now() - interval '7 days';
end $$;

select app.offer('public.heraldo_daily(uuid)', 'service_role');
set check_function_bodies = on;
-- End of the functions.

drop trigger keep_limit on public.heraldo_domain_reputation;
create trigger keep_limit after insert or update or delete on public.heraldo_domain_reputation for each row execute function app.heraldo_keep_limit();
create trigger follow_removal after delete on public.heraldo_warmup_plans for each row
  when (current_user = 'authenticated') execute function app.heraldo_follow_plan();
