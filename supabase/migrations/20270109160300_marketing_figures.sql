-- Links of letters that were asked for, for as long as it takes to see whether a program was at it.
create table app.letter_visits (
  id bigint generated always as identity primary key,
  letter_id uuid not null references public.mail_letters (id) on delete cascade,
  url text not null,
  is_look boolean not null,
  at timestamptz not null default clock_timestamp()
);
create index on app.letter_visits (letter_id);
create index on app.letter_visits (at);

-- Opens that a mail program made ahead of its reader.
alter table public.heraldo_counts add column opens_ahead int not null default 0;

-- How much of a purchase was paid back. It is worked out below from all refunds that were reported.
alter table public.heraldo_events add column refunded numeric not null default 0 check (refunded between 0 and greatest(amount, 0));
delete from public.heraldo_credits c using public.heraldo_events e where e.id = c.event_id and e.amount < 0;

-- Whoever clicked has read the mail.
alter table public.heraldo_sends disable trigger user;
alter table public.heraldo_counts disable trigger user;
with read as (
  update public.heraldo_sends set opened_at = clicked_at where opened_at is null and clicked_at is not null
  returning campaign_id, workspace_id, variant_id, sent_at, clicked_at
), counted as (
  insert into public.heraldo_counts as c (campaign_id, workspace_id, at, opened, opens)
  select campaign_id, workspace_id, at, sum(opened), sum(opens) from (
    select campaign_id, workspace_id, app.half_hour(sent_at) as at, 1 as opened, 0 as opens from read where sent_at is not null
    union all select campaign_id, workspace_id, app.half_hour(clicked_at), 0, 1 from read
  ) t group by 1, 2, 3
  on conflict (campaign_id, at) do update set opened = c.opened + excluded.opened, opens = c.opens + excluded.opens
)
update public.heraldo_ab_variants v set opens = v.opens + t.n
from (select variant_id, count(*) as n from read where variant_id is not null group by 1) t where v.id = t.variant_id;
alter table public.heraldo_sends enable trigger user;
alter table public.heraldo_counts enable trigger user;

-- Nobody knows until a blocklist has answered.
alter table public.heraldo_domain_reputation alter column blacklist_count drop not null, alter column blacklist_count drop default;
update public.heraldo_domain_reputation set blacklist_count = null where blacklist_count = 0;

-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
drop function heraldo_bounces(uuid,integer);

drop function heraldo_read_histories(uuid,uuid,integer);

drop function app.heraldo_refunded(heraldo_events);

drop function app.heraldo_full_day();

create or replace function public.note_visit(p_letter_id uuid, p_url text, p_is_look boolean) returns bigint
language sql security definer set search_path = '' as $$
  delete from app.letter_visits where at < now() - interval '1 hour';
  insert into app.letter_visits (letter_id, url, is_look) values (p_letter_id, md5(p_url), p_is_look) returning id
$$;

select app.offer('public.note_visit(uuid,text,boolean)', 'service_role');

create or replace function public.note_click(p_visit_id bigint, p_event jsonb) returns void
language sql security definer set search_path = '' as $$
  select public.note_letters(jsonb_build_array(p_event)) from app.letter_visits v
  where id = p_visit_id and not exists (
    select from app.letter_visits other where other.letter_id = v.letter_id and (
      other.is_look and other.at between v.at - interval '10 seconds' and v.at
      or other.url <> v.url and other.at between v.at - interval '1 second' and v.at + interval '1 second'))
$$;

select app.offer('public.note_click(bigint,jsonb)', 'service_role');

create or replace function public.heraldo_check_domain(p_id uuid) returns void
language plpgsql security definer set search_path = '' as $$
declare v_domain public.heraldo_domain_reputation;
begin
  update public.heraldo_domain_reputation set checked_at = null, spf_status = 'unknown', dkim_status = 'unknown', dmarc_status = 'unknown'
  where id = p_id and workspace_id = any (app.my_workspaces('admin')) returning * into v_domain;
  if not found then raise exception 'Only admins of this workspace can do that.' using errcode = '42501'; end if;
  delete from public.mailings where workspace_id = v_domain.workspace_id and app = 'heraldo-check'
    and split_part(from_email, '@', 2) = v_domain.domain and created_at < now() - interval '5 minutes';
  perform app.heraldo_look_after_domains(v_domain.workspace_id);
end $$;

select app.offer('public.heraldo_check_domain(uuid)', 'authenticated');

create or replace function public.heraldo_revenue(p_workspace_id uuid, p_from timestamptz default null, p_to timestamptz default null)
returns table (campaign_id uuid, currency text, amount numeric, purchases int) language sql stable set search_path = '' as $$
  select e.campaign_id, e.currency, sum(e.amount - e.refunded), (count(*) filter (where e.amount > e.refunded))::int
  from public.heraldo_events e
  where e.workspace_id = p_workspace_id and e.amount > 0 and (p_from is null or e.occurred_at >= p_from) and (p_to is null or e.occurred_at < p_to)
  group by 1, 2 order by 3 desc
$$;

select app.offer('public.heraldo_revenue(uuid,timestamp with time zone,timestamp with time zone)', 'authenticated');

create or replace function app.heraldo_settle_refunds(p_event public.heraldo_events) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_own uuid[];
  v_refund public.heraldo_events;
  v_bought public.heraldo_events;
  v_left numeric;
begin
  -- Two at once must not take back the same purchase.
  perform pg_advisory_xact_lock(hashtext('refund ' || p_event.workspace_id || p_event.email));
  v_own := array(
    select id from public.heraldo_events where workspace_id = p_event.workspace_id and currency = p_event.currency and subscriber_id = p_event.subscriber_id
    union
    select id from public.heraldo_events where workspace_id = p_event.workspace_id and currency = p_event.currency and subscriber_id is null and email = p_event.email);
  update public.heraldo_events set refunded = 0 where id = any (v_own) and refunded > 0;
  for v_refund in select * from public.heraldo_events where id = any (v_own) and amount < 0 order by occurred_at, id loop
    v_left := -v_refund.amount;
    for v_bought in
      select * from public.heraldo_events
      where id = any (v_own) and amount > refunded and occurred_at <= v_refund.occurred_at + interval '1 day'
        and (v_refund.campaign_id is null or campaign_id = v_refund.campaign_id)
      order by amount - refunded = v_left desc, amount - refunded >= v_left desc, occurred_at desc, id
    loop
      exit when v_left = 0;
      update public.heraldo_events set refunded = refunded + least(v_left, v_bought.amount - v_bought.refunded) where id = v_bought.id;
      v_left := v_left - least(v_left, v_bought.amount - v_bought.refunded);
    end loop;
  end loop;
end $$;

create or replace function public.heraldo_report_event(p_workspace_id uuid, p_event jsonb) returns uuid
language plpgsql security definer set search_path = '' as $$
declare
  v_event public.heraldo_events := jsonb_populate_record(null::public.heraldo_events, p_event);
  v_is_named constant boolean := v_event.campaign_id is not null;
  v_new public.heraldo_events;
begin
  if v_is_named and not exists (select from public.heraldo_campaigns where id = v_event.campaign_id and workspace_id = p_workspace_id) then
    raise exception 'There is no such campaign.' using errcode = 'PT422';
  end if;
  v_event.workspace_id := p_workspace_id;
  v_event.email := lower(trim(v_event.email));
  v_event.occurred_at := least(coalesce(v_event.occurred_at, now()), now());
  v_event.subscriber_id := (select id from public.heraldo_subscribers where workspace_id = p_workspace_id and lower(email) = v_event.email limit 1);
  if not v_is_named and coalesce(v_event.amount, 0) >= 0 then
    select campaign_id into v_event.campaign_id from public.heraldo_link_clicks
    where subscriber_id = v_event.subscriber_id and clicked_at between v_event.occurred_at - interval '30 days' and v_event.occurred_at
    order by clicked_at desc limit 1;
  end if;

  insert into public.heraldo_custom_events (workspace_id, key, name)
  values (p_workspace_id, v_event.key, initcap(translate(v_event.key, '._', '  '))) on conflict (workspace_id, key) do nothing;
  insert into public.heraldo_events (workspace_id, key, email, subscriber_id, amount, currency, campaign_id, properties, external_id, occurred_at)
  values (p_workspace_id, v_event.key, v_event.email, v_event.subscriber_id, v_event.amount, v_event.currency, v_event.campaign_id,
    coalesce(v_event.properties, '{}'), v_event.external_id, v_event.occurred_at)
  on conflict (workspace_id, external_id) do nothing returning * into v_new;
  if v_new.id is null then
    return (select id from public.heraldo_events where workspace_id = p_workspace_id and external_id = v_event.external_id);
  end if;
  perform app.heraldo_credit(v_new, v_is_named) where v_new.amount > 0;
  perform app.heraldo_settle_refunds(v_new) where v_new.amount is not null;

  if v_new.subscriber_id is not null then
    -- Whoever reached a goal hears no more of what leads there.
    perform app.heraldo_leave_for(p_workspace_id, array[v_new.subscriber_id], 'goal', v_event.key);
    perform app.heraldo_start(p_workspace_id, 'event', v_event.key, array[v_new.subscriber_id]);
  end if;
  return v_new.id;
end $$;

select app.offer('public.heraldo_report_event(uuid,jsonb)', 'service_role');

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
    sum(unsubscribed)::int, sum(complained)::int,
    -- When a mail program loads pictures ahead says nothing about when people read.
    sum(case p_by when 'hour' then opens - opens_ahead else opens end)::int, sum(clicks)::int
  from public.heraldo_counts c cross join zone
  where workspace_id = p_workspace_id and (p_campaign_ids is null or c.campaign_id = any (p_campaign_ids))
    and (p_from is null or at >= p_from) and (p_to is null or at < p_to)
  group by 1, 2, 3, 4 order by 2, 3, 4, max(at) desc
$$;

select app.offer('public.heraldo_figures(uuid,uuid[],timestamp with time zone,timestamp with time zone,text,text)', 'authenticated');

create or replace function public.heraldo_bounces(p_workspace_id uuid, p_days int default 90)
returns table (domain text, kind text, reason text, count int, last_at timestamptz, sent int) language sql stable set search_path = '' as $$
  with returned as (
    select split_part(lower(email), '@', 2) as domain, coalesce(bounce_type, '') as kind, left(min(error_message), 300) as reason, count(*)::int as count, max(bounced_at) as last_at
    from public.heraldo_sends where workspace_id = p_workspace_id and bounced_at > now() - p_days * interval '1 day'
    group by 1, 2 order by 4 desc, 1 limit 200
  ), sent as (
    select split_part(lower(email), '@', 2) as domain, count(*)::int as sent
    from public.heraldo_sends where workspace_id = p_workspace_id and sent_at > now() - p_days * interval '1 day' and exists (select from returned) group by 1
  )
  select returned.*, coalesce(sent.sent, count) from returned left join sent using (domain) order by count desc, domain
$$;

select app.offer('public.heraldo_bounces(uuid,integer)', 'authenticated');

create or replace function public.heraldo_reader_counts(p_workspace_id uuid) returns table (active int, invalid int, left_count int)
language sql stable set search_path = '' as $$
  select count(*) filter (where unsubscribed_at is null)::int, count(*) filter (where unsubscribed_at is null and bounce_type is not null)::int,
    count(*) filter (where unsubscribed_at is not null)::int
  from public.heraldo_subscribers where workspace_id = p_workspace_id
$$;

select app.offer('public.heraldo_reader_counts(uuid)', 'authenticated');

create or replace function public.heraldo_list_shape(p_workspace_id uuid) returns jsonb
language sql stable set search_path = '' as $$
  select coalesce(jsonb_agg(to_jsonb(g) || jsonb_build_object('created_at', to_char(created_at, 'YYYY-MM'))), '[]') from (
    select avg(engagement_score)::float8 as engagement_score, case when bounce_type <> '' and unsubscribed_at is null then 'bounced' end as bounce_type,
      date_trunc('month', r.created_at, 'UTC') at time zone 'UTC' as created_at, unsubscribed_at is not null as has_left, f.grade is not null as is_judged, count(*)::int as readers
    from public.heraldo_subscribers r left join public.heraldo_reader_figures f on f.subscriber_id = r.id
    where r.workspace_id = p_workspace_id group by floor(engagement_score / 10), 2, 3, 4, 5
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
        round(100.0 * sum(opened) / greatest(sum(delivered), 1), 1), round(100.0 * sum(clicked) / greatest(sum(delivered), 1), 1), round(100.0 * sum(bounced) / sum(sent), 1), sum(unsubscribed)))
    from public.heraldo_counts where workspace_id = p_workspace_id and at >= v_period.since::timestamp at time zone v_zone
      and at < v_period.until::timestamp at time zone v_zone having sum(sent) > 0;
  end loop;
end $$;

create or replace function public.heraldo_read_histories(p_workspace_id uuid, p_after uuid, p_most int default 500) returns table (
  id uuid, joined text, gone text, age float8, tags text[], unsubscribed_at timestamptz, bounce_type text, lifecycle_stage text, sends int, opens int, clicks int, bounces int, leaves int,
  first_sent_at timestamptz, last_sent_at timestamptz, last_engaged_at timestamptz, frequency int, recent int, previous int, first_half numeric, second_half numeric,
  months text[], devices int
) language sql stable set search_path = '' as $$
  with zone as materialized (select app.workspace_zone(p_workspace_id) as name)
  select r.id, to_char(r.created_at at time zone zone.name, 'YYYY-MM'), to_char(r.unsubscribed_at at time zone zone.name, 'YYYY-MM'),
    greatest(extract(epoch from now() - r.created_at) / 86400, 0)::float8, r.tags, r.unsubscribed_at, r.bounce_type, r.lifecycle_stage, s.sends, s.opens, s.clicks, s.bounces, s.leaves, s.first_sent_at, s.last_sent_at, s.last_engaged_at,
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

create or replace function app.heraldo_credit(p_event public.heraldo_events, p_is_named boolean) returns void
language sql security definer set search_path = '' as $$
  with credited as (
    select campaign_id, min(clicked_at) as first_at, max(clicked_at) as last_at from public.heraldo_link_clicks
    where not p_is_named and subscriber_id = p_event.subscriber_id
      and clicked_at between p_event.occurred_at - interval '30 days' and p_event.occurred_at group by 1
    union all
    select p_event.campaign_id, p_event.occurred_at, p_event.occurred_at where p_is_named
  )
  insert into public.heraldo_credits (event_id, campaign_id, workspace_id, currency, occurred_at, last_touch, first_touch, linear)
  select p_event.id, campaign_id, p_event.workspace_id, p_event.currency, p_event.occurred_at,
    case row_number() over (order by last_at desc, campaign_id) when 1 then p_event.amount else 0 end,
    case row_number() over (order by first_at, campaign_id) when 1 then p_event.amount else 0 end,
    p_event.amount / count(*) over ()
  from credited
$$;

create or replace function app.heraldo_kept(p_credit numeric, p_bought public.heraldo_events) returns numeric language sql immutable set search_path = '' as $$
  select p_credit * (p_bought.amount - p_bought.refunded) / p_bought.amount
$$;

create or replace function public.heraldo_returns(p_workspace_id uuid, p_model text default 'last_touch', p_from timestamptz default null)
returns table (campaign_id uuid, month text, currency text, revenue numeric, purchases int, closed int) language sql stable set search_path = '' as $$
  with zone as materialized (select app.workspace_zone(p_workspace_id) as name), credit as (
    select c.campaign_id, c.currency, c.occurred_at, c.last_touch > 0 and e.amount > e.refunded as has_closed,
      app.heraldo_kept(case p_model when 'first_touch' then c.first_touch when 'linear' then c.linear else c.last_touch end, e) as kept
    from public.heraldo_credits c join public.heraldo_events e on e.id = c.event_id
    where c.workspace_id = p_workspace_id and (p_from is null or c.occurred_at >= p_from)
  )
  select campaign_id, to_char(occurred_at at time zone zone.name, 'YYYY-MM'), currency, sum(kept),
    (count(*) filter (where kept > 0))::int, (count(*) filter (where has_closed))::int
  from credit cross join zone group by 1, 2, 3 order by 2
$$;

select app.offer('public.heraldo_returns(uuid,text,timestamp with time zone)', 'authenticated');

create or replace function app.heraldo_waits(p_is_paused boolean) returns text language sql immutable set search_path = '' as $$
  select case when p_is_paused then 'The warm-up of its domain is paused. The others get it once that goes on.'
    else 'The limit for a day is reached. The others get it as soon as there is room again.' end
$$;

create or replace function app.heraldo_more(p_job_id uuid, p_most int) returns boolean
language plpgsql security definer set search_path = '' as $$
declare
  v_job public.heraldo_send_jobs;
  v_campaign public.heraldo_campaigns;
  v_reached text;
  v_part uuid[];
  v_found uuid[];
  v_last uuid;
  v_tried uuid[];
  v_written int;
  v_top constant uuid := '00000000-0000-0000-0000-000000000000';
begin
  select * into strict v_job from public.heraldo_send_jobs where id = p_job_id for update;
  select * into strict v_campaign from public.heraldo_campaigns where id = v_job.campaign_id;
  if p_most = 0 then
    update public.heraldo_send_jobs set error_message = app.heraldo_waits(exists (
      select from public.mailings m join public.mail_senders s on s.workspace_id = m.workspace_id and s.address = app.sending_domain(m.workspace_id, m.from_email)
      where m.id = p_job_id and s.per_day = 0)) where id = p_job_id;
    return true;
  elsif v_job.error_message in (app.heraldo_waits(true), app.heraldo_waits(false)) then
    update public.heraldo_send_jobs set error_message = null where id = p_job_id;
  end if;
  v_reached := app.heraldo_reached_sql(v_campaign);
  select array_agg(v.id order by variant_label) into v_tried
  from public.heraldo_ab_variants v join public.heraldo_ab_tests t on t.id = v.test_id where t.job_id = p_job_id;
  if v_job.test_left > 0 then
    p_most := least(p_most, v_job.test_left);
  elsif v_job.waves <> '{0}' then
    v_reached := v_reached || format(' and r.engagement_score >= %s', v_job.waves[1]);
  end if;
  if v_tried is not null or v_job.waves <> '{0}' then
    -- The list is gone through several times.
    v_reached := v_reached || format(' and (select min(s.id::text) from public.heraldo_sends s where s.campaign_id = %L and lower(s.email) = lower(r.email)) is null', v_campaign.id);
  end if;

  -- A row of the list is looked at in one go, also when few of it are meant.
  select array(select id from unnest(reader_ids) id where id > v_job.last_subscriber) into v_part
  from app.heraldo_recipients where job_id = p_job_id and last_id > v_job.last_subscriber order by last_id limit 1;
  if v_part is not null then
    execute format('select array(select r.id from public.heraldo_subscribers r where r.id = any ($1) and %s order by r.id limit $2)', v_reached)
      into v_found using v_part, p_most;
    v_last := case when cardinality(v_found) = p_most then v_found[p_most] else (select id from unnest(v_part) id order by id desc limit 1) end;
    update public.heraldo_send_jobs set last_subscriber = v_last where id = p_job_id;
  end if;

  with send as (
    insert into public.heraldo_sends (workspace_id, campaign_id, subscriber_id, email, variant_id)
    select workspace_id, v_campaign.id, id, email,
      -- Each subject line in turn. The list's order says nothing about its readers.
      case when v_job.test_left > 0 then v_tried[1 + (12000000 - v_job.test_left + row_number() over (order by id)) % array_length(v_tried, 1)] end
    from public.heraldo_subscribers where id = any (v_found)
    on conflict do nothing returning id, subscriber_id, variant_id
  ), letter as (
    insert into public.mail_letters (id, mailing_id, email, fields)
    select send.id, coalesce(send.variant_id, chosen.id, p_job_id), reader.email, app.heraldo_fields(reader, v_job.rules)
    from send join public.heraldo_subscribers reader on reader.id = send.subscriber_id
    left join public.heraldo_ab_variants chosen on chosen.id = any (v_tried) and chosen.is_chosen
    returning 1
  )
  select count(*) into v_written from letter;

  if v_job.test_left > 0 then
    update public.heraldo_send_jobs set test_left = test_left - v_written where id = p_job_id;
    if v_written = v_job.test_left or v_last is null and v_job.has_turned then
      perform app.heraldo_await_winner(p_job_id);
      return false;
    elsif v_last is null then
      update public.heraldo_send_jobs set has_turned = true, last_subscriber = v_top where id = p_job_id;
    end if;
    return true;
  elsif v_last is null and array_length(v_job.waves, 1) > 1 then
    update public.heraldo_send_jobs set waves = waves[2:], last_subscriber = v_top where id = p_job_id;
    return true;
  end if;
  if v_last is null then perform app.heraldo_finish(p_job_id, false); end if;
  return v_last is not null;
end $$;

create or replace function public.heraldo_send_test(p_workspace_id uuid, p_mailing jsonb, p_to text[], p_fields jsonb) returns void
language sql security definer set search_path = '' as $$
  with mailing as (
    insert into public.mailings (workspace_id, app, is_automatic, is_followed, from_name, from_email, reply_to, subject, html, footer, pictures)
    select p_workspace_id, 'heraldo-test', true, true, from_name, from_email, reply_to, subject, html, footer, pictures
    from jsonb_populate_record(null::public.mailings, p_mailing) returning id
  )
  insert into public.mail_letters (mailing_id, email, fields)
  select id, email, p_fields || jsonb_build_object('email', email) from mailing, unnest(p_to) email;
  select public.wake_mail();
$$;

select app.offer('public.heraldo_send_test(uuid,jsonb,text[],jsonb)', 'service_role');

create or replace function app.heraldo_told(p_events jsonb) returns void
language plpgsql security definer set search_path = '' as $$
declare v record;
begin
  for v in
    with event as (
      select (e ->> 'id')::uuid as id, e ->> 'event' as event, least(coalesce((e ->> 'at')::timestamptz, now()), now()) as at, e
      from jsonb_array_elements(p_events) e
    ), leaving as (
      -- By however many old mails somebody says so, they leave once, until they come back.
      select distinct on (coalesce(s.subscriber_id, s.id)) s.id from event join public.heraldo_sends s on s.id = event.id
      where event = 'left' and not exists (
        select from public.heraldo_sends other join public.heraldo_subscribers r on r.id = other.subscriber_id
        where other.subscriber_id = s.subscriber_id and other.id <> s.id and other.unsubscribed_at is not null and r.unsubscribed_at < now())
      order by coalesce(s.subscriber_id, s.id), at
    ), known as (
      select event.*, s.sent_at as before_sent, s.delivered_at as before_delivered, s.opened_at as before_opened,
        s.clicked_at as before_clicked, s.bounced_at as before_bounced, s.unsubscribed_at as before_left, s.complained_at as before_complained,
        s.status as before_status
      from event join public.heraldo_sends s on s.id = event.id where event <> 'left' or s.id in (select id from leaving)
    ), stamped as (
      update public.heraldo_sends s set
        status = case when event in ('sent', 'failed', 'uncertain', 'dropped', 'bounced') then event else status end,
        -- A quick reader is noted before the mail server's own answer, and proves it.
        sent_at = coalesce(s.sent_at, case when event in ('sent', 'opened', 'clicked', 'left', 'complained') or event = 'failed' and e ? 'bounce' then at end),
        delivered_at = case when event = 'sent' or s.sent_at is null and event in ('opened', 'clicked', 'left', 'complained') then at
          when event <> 'bounced' then s.delivered_at end,
        -- Many read without pictures, and who clicks has read it.
        opened_at = coalesce(s.opened_at, case when event in ('opened', 'clicked') then at end),
        clicked_at = coalesce(s.clicked_at, case when event = 'clicked' then at end),
        bounced_at = coalesce(s.bounced_at, case when event in ('bounced', 'failed') and e ? 'bounce' then at end),
        bounce_type = coalesce(s.bounce_type, case when event in ('bounced', 'failed') then e ->> 'bounce' end),
        unsubscribed_at = coalesce(s.unsubscribed_at, case when event = 'left' then at end),
        left_by = coalesce(s.left_by, case when event = 'left' then e ->> 'by' end),
        complained_at = coalesce(s.complained_at, case when event = 'complained' then at end),
        error_message = coalesce(e ->> 'error', s.error_message)
      from known where s.id = known.id
      returning s.*, known.event, known.at, known.e, before_sent, before_delivered, before_opened, before_clicked, before_bounced, before_left, before_complained, before_status
    ), counted as (
      insert into public.heraldo_counts as c
        (campaign_id, workspace_id, at, sent, delivered, opened, clicked, bounced, hard_bounced, unsubscribed, complained, opens, clicks, opens_ahead)
      select campaign_id, workspace_id, at, sum(sent), sum(delivered), sum(opened), sum(clicked), sum(bounced), sum(hard), sum(gone), sum(complained), sum(opens), sum(clicks), sum(ahead)
      from (
        select campaign_id, workspace_id, app.half_hour(sent_at) as at,
          (before_sent is null)::int as sent, (delivered_at is not null)::int - (before_delivered is not null)::int as delivered,
          -- Some open a mail before the sender has said that it went out. With that, it is counted.
          (opened_at is not null and (before_opened is null or before_sent is null))::int as opened,
          (clicked_at is not null and (before_clicked is null or before_sent is null))::int as clicked,
          (bounced_at is not null and (before_bounced is null or before_sent is null))::int as bounced,
          (bounced_at is not null and (before_bounced is null or before_sent is null) and bounce_type = 'hard')::int as hard,
          (unsubscribed_at is not null and (before_left is null or before_sent is null))::int as gone,
          (complained_at is not null and (before_complained is null or before_sent is null))::int as complained,
          0 as opens, 0 as clicks, 0 as ahead
        from stamped where sent_at is not null
        union all
        select campaign_id, workspace_id, app.half_hour(at), 0, 0, 0, 0, 0, 0, 0, 0,
          (before_opened is null)::int, (event = 'clicked' and before_clicked is null)::int, (before_opened is null and e ? 'ahead')::int
        from stamped where event in ('opened', 'clicked')
      ) change group by 1, 2, 3
      on conflict (campaign_id, at) do update set sent = c.sent + excluded.sent, delivered = c.delivered + excluded.delivered,
        opened = c.opened + excluded.opened, clicked = c.clicked + excluded.clicked, bounced = c.bounced + excluded.bounced,
        hard_bounced = c.hard_bounced + excluded.hard_bounced, unsubscribed = c.unsubscribed + excluded.unsubscribed,
        complained = c.complained + excluded.complained, opens = c.opens + excluded.opens, clicks = c.clicks + excluded.clicks, opens_ahead = c.opens_ahead + excluded.opens_ahead
    ), spent as (
      -- A mail costs what it did when it was sent, whatever the next ones cost.
      insert into public.heraldo_costs as c (campaign_id, currency, workspace_id, mails, cost)
      select s.campaign_id, p.currency, p.workspace_id, count(*), count(*) * p.cost_per_mail
      from stamped s join public.heraldo_settings p on p.workspace_id = s.workspace_id
      where s.sent_at is not null and s.before_sent is null and p.cost_per_mail is not null group by s.campaign_id, p.workspace_id
      on conflict (campaign_id, currency) do update set mails = c.mails + excluded.mails, cost = c.cost + excluded.cost
    ), tried as (
      update public.heraldo_ab_variants a set sends = a.sends + t.sent, opens = a.opens + t.opened, clicks = a.clicks + t.clicked,
        bounces = a.bounces + t.bounced, unsubscribes = a.unsubscribes + t.gone
      from (
        select variant_id, count(*) filter (where sent_at is not null and before_sent is null) as sent,
          count(*) filter (where opened_at is not null and before_opened is null) as opened, count(*) filter (where clicked_at is not null and before_clicked is null) as clicked,
          count(*) filter (where bounced_at is not null and before_bounced is null) as bounced, count(*) filter (where unsubscribed_at is not null and before_left is null) as gone
        from stamped where variant_id is not null group by 1
      ) t where a.id = t.variant_id
    ), by_device as (
      insert into public.heraldo_device_counts as c (campaign_id, workspace_id, day, device, browser, country, opens, clicks)
      select campaign_id, workspace_id, (at at time zone app.workspace_zone(workspace_id))::date, coalesce(e ->> 'device', 'Unknown'), coalesce(e ->> 'browser', 'Unknown'), coalesce(e ->> 'country', ''),
        count(*) filter (where event = 'opened' or before_opened is null), count(*) filter (where event = 'clicked')
      from stamped where event in ('opened', 'clicked') group by 1, 2, 3, 4, 5, 6
      on conflict (campaign_id, day, device, browser, country) do update set opens = c.opens + excluded.opens, clicks = c.clicks + excluded.clicks
    ), opened as (
      insert into public.heraldo_open_events (workspace_id, campaign_id, subscriber_id, opened_at, device, browser, country)
      select workspace_id, campaign_id, subscriber_id, at, e ->> 'device', e ->> 'browser', e ->> 'country' from stamped
      where event = 'opened' or event = 'clicked' and before_opened is null
    ), clicked as (
      insert into public.heraldo_link_clicks (workspace_id, campaign_id, subscriber_id, url, clicked_at, device, browser, country)
      select workspace_id, campaign_id, subscriber_id, left(e ->> 'url', 2000), at, e ->> 'device', e ->> 'browser', e ->> 'country' from stamped where event = 'clicked'
    ), fed as (
      insert into public.heraldo_activity_feed (workspace_id, event_type, campaign_name, subscriber_email, detail, created_at)
      select s.workspace_id, case event when 'left' then 'unsubscribed' when 'failed' then 'bounced' else event end, c.name, s.email,
        case event when 'opened' then 'Opened it' when 'clicked' then 'Clicked ' || left(e ->> 'url', 200) when 'left' then 'Unsubscribed'
          when 'complained' then 'Reported it as spam' when 'replied' then 'Answered it' else coalesce(e ->> 'error', 'Could not be delivered') end, at
      from stamped s join public.heraldo_campaigns c on c.id = s.campaign_id
      where event in ('clicked', 'bounced', 'replied') or event = 'opened' and before_opened is null or event = 'failed' and e ? 'bounce'
        -- However often somebody presses it.
        or event = 'left' and before_left is null or event = 'complained' and before_complained is null
    ), left_behind as (
      insert into public.heraldo_send_errors as o (id, workspace_id, subscriber_email, campaign_name, error_type, error_message, severity)
      select s.id, s.workspace_id, s.email, c.name, case event when 'uncertain' then 'uncertain' else 'refused' end, coalesce(e ->> 'error', ''),
        case event when 'uncertain' then 'high' else 'medium' end
      from stamped s join public.heraldo_campaigns c on c.id = s.campaign_id
      where event = 'uncertain' or event = 'failed' and e ->> 'bounce' is distinct from 'hard'
      on conflict (id) do update set error_type = excluded.error_type, error_message = excluded.error_message,
        status = case when o.retry_count >= o.max_retries then 'failed' else 'pending' end
    ), mended as (
      update public.heraldo_send_errors o set status = 'resolved', resolved_at = now(),
        resolution = case s.event when 'sent' then 'It was sent after all.' else 'They had left by then.' end
      from stamped s where s.id = o.id and s.event in ('sent', 'dropped')
    ), reader as (
      update public.heraldo_subscribers r set
        unsubscribed_at = case when event in ('left', 'complained') then coalesce(r.unsubscribed_at, at) else r.unsubscribed_at end,
        lifecycle_stage = case event when 'complained' then 'churned' else r.lifecycle_stage end,
        -- A mailbox that was full takes mail again.
        bounce_type = coalesce(case when event in ('bounced', 'failed') then s.e ->> 'bounce' end, case when event in ('left', 'complained') then r.bounce_type end)
      from stamped s where r.id = s.subscriber_id and (event in ('left', 'complained') or event in ('bounced', 'failed') and s.e ? 'bounce'
        or event in ('sent', 'opened', 'clicked') and r.bounce_type = 'soft' and s.bounced_at is null)
    )
    select app.heraldo_job_of(l.mailing_id) as job_id,
      count(*) filter (where s.event in ('sent', 'failed', 'uncertain', 'dropped') and s.before_status = 'waiting') as processed,
      count(*) filter (where s.event = 'sent') as sent,
      -- One that was sent again is no longer among them.
      count(*) filter (where s.event in ('failed', 'uncertain'))
        - count(*) filter (where s.event in ('sent', 'failed', 'uncertain', 'dropped') and s.before_status in ('failed', 'uncertain')) as failed,
      count(*) filter (where s.bounced_at is not null and s.before_bounced is null) as bounced,
      bool_or(s.event = 'complained') as complained, min(s.e ->> 'error') filter (where s.event = 'held') as trouble, bool_or(s.event = 'sent') as flows
    from stamped s join public.mail_letters l on l.id = s.id group by 1
  loop
    update public.heraldo_send_jobs set processed = processed + v.processed, sent = sent + v.sent, failed = failed + v.failed, bounced = bounced + v.bounced,
      error_message = case when v.trouble is not null then 'The mail server can''t be reached at the moment. This goes on by itself. ' || v.trouble
        when v.flows and error_message not in (app.heraldo_waits(true), app.heraldo_waits(false)) then null else error_message end
    where id = v.job_id and ((v.processed, v.sent, v.failed, v.bounced) <> (0, 0, 0, 0) or v.trouble is not null);
    perform app.heraldo_finish(v.job_id, (select has_more from public.mailings where id = v.job_id));
    -- A young domain is looked after at once, before it is known for this.
    if v.bounced > 0 or v.complained then
      perform app.heraldo_watch_domains(workspace_id) from public.heraldo_send_jobs where id = v.job_id;
    end if;
  end loop;
end $$;

create or replace function public.heraldo_know_reader(p_id uuid, p_known jsonb) returns void language plpgsql set search_path = '' as $$
begin
  update public.heraldo_subscribers set custom_fields = jsonb_strip_nulls(custom_fields || p_known) where id = p_id;
  if not found then raise exception 'Only editors of this workspace can do that.' using errcode = '42501'; end if;
end $$;

select app.offer('public.heraldo_know_reader(uuid,jsonb)', 'authenticated');
set check_function_bodies = on;
-- End of the functions.

alter table public.heraldo_events disable trigger user;
select app.heraldo_settle_refunds(e) from (
  select distinct on (workspace_id, email, currency) * from public.heraldo_events where amount < 0 order by workspace_id, email, currency, occurred_at
) e;
alter table public.heraldo_events enable trigger user;
alter table public.heraldo_events drop column refund_of;

select app.open_mail('heraldo-test', 'app.heraldo_confirm_told');
