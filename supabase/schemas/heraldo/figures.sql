-- What campaigns brought, from the running counts: all of a workspace or some, since a day or ever.
create or replace function public.heraldo_figures(p_workspace_id uuid, p_campaign_ids uuid[] default null, p_from timestamptz default null)
returns table (campaign_id uuid, sent int, delivered int, opened int, clicked int, bounced int, hard_bounced int, unsubscribed int, complained int)
language sql stable set search_path = '' as $$
  select campaign_id, sum(sent)::int, sum(delivered)::int, sum(opened)::int, sum(clicked)::int, sum(bounced)::int, sum(hard_bounced)::int,
    sum(unsubscribed)::int, sum(complained)::int
  from public.heraldo_counts
  where workspace_id = p_workspace_id and (p_campaign_ids is null or campaign_id = any (p_campaign_ids)) and (p_from is null or at >= p_from)
  group by campaign_id
$$;
select app.offer('public.heraldo_figures(uuid,uuid[],timestamp with time zone)', 'authenticated');

-- The links of a campaign with who pressed them, most first.
create or replace function public.heraldo_links(p_campaign_id uuid)
returns table (url text, clicks int, devices jsonb, browsers jsonb) language sql stable set search_path = '' as $$
  with click as (
    select url, coalesce(nullif(device, ''), 'desktop') as device, coalesce(nullif(browser, ''), 'Other') as browser, count(*)::int as n
    from public.heraldo_link_clicks where campaign_id = p_campaign_id group by 1, 2, 3
  )
  select url, sum(n)::int,
    (select jsonb_object_agg(device, m) from (select device, sum(n) as m from click d where d.url = click.url group by 1) d),
    (select jsonb_object_agg(browser, m) from (select browser, sum(n) as m from click b where b.url = click.url group by 1) b)
  from click group by url order by 2 desc, url limit 200
$$;
select app.offer('public.heraldo_links(uuid)', 'authenticated');

-- How many readers a workspace has, and how many of their addresses don't work.
create or replace function public.heraldo_reader_counts(p_workspace_id uuid) returns table (active int, invalid int, left_count int)
language sql stable set search_path = '' as $$
  select count(*) filter (where unsubscribed_at is null)::int, count(*) filter (where bounce_type is not null)::int,
    count(*) filter (where unsubscribed_at is not null)::int
  from public.heraldo_subscribers where workspace_id = p_workspace_id
$$;
select app.offer('public.heraldo_reader_counts(uuid)', 'authenticated');

-- A list in a few groups of readers who joined in the same month and read about as much, so that no page loads them all.
create or replace function public.heraldo_list_shape(p_workspace_id uuid) returns jsonb
language sql stable set search_path = '' as $$
  select coalesce(jsonb_agg(g), '[]') from (
    select avg(engagement_score)::float8 as engagement_score, case when bounce_type <> '' then 'bounced' end as bounce_type,
      to_char(created_at at time zone 'UTC', 'YYYY-MM') as created_at, count(*)::int as readers
    from public.heraldo_subscribers where workspace_id = p_workspace_id group by floor(engagement_score / 10), 2, 3
  ) g
$$;
select app.offer('public.heraldo_list_shape(uuid)', 'authenticated');

-- A use of a snippet, counted by the database so that two at once are two.
create or replace function public.heraldo_use_snippet(p_id uuid) returns void language sql set search_path = '' as $$
  update public.heraldo_content_snippets set usage_count = usage_count + 1 where id = p_id
$$;
select app.offer('public.heraldo_use_snippet(uuid)', 'authenticated');

-- What those who were written to last did with their mails, for their scores.
create or replace function public.heraldo_reader_history(p_workspace_id uuid) returns table (
  id uuid, email text, first_name text, last_name text, sends int, opens int, clicks int, last_engaged_at timestamptz,
  first_half numeric, second_half numeric
) language sql stable set search_path = '' as $$
  with latest as (
    select subscriber_id, max(sent_at) as sent_at
    from (select subscriber_id, sent_at from public.heraldo_sends
      where workspace_id = p_workspace_id and sent_at is not null order by sent_at desc limit 2000) s
    where subscriber_id is not null group by 1 order by 2 desc limit 500
  ), placed as (
    select s.*, row_number() over (partition by s.subscriber_id order by s.sent_at, s.id) as place, count(*) over (partition by s.subscriber_id) as n
    from latest join public.heraldo_sends s on s.subscriber_id = latest.subscriber_id where s.sent_at is not null
  )
  select r.id, r.email, r.first_name, r.last_name, count(*)::int, count(opened_at)::int, count(clicked_at)::int, max(coalesce(clicked_at, opened_at)),
    avg((opened_at is not null)::int) filter (where place <= n / 2), avg((opened_at is not null)::int) filter (where place > n / 2)
  from placed join public.heraldo_subscribers r on r.id = placed.subscriber_id
  where r.unsubscribed_at is null group by r.id
$$;
select app.offer('public.heraldo_reader_history(uuid)', 'authenticated');

-- How many readers each two audiences share.
create or replace function public.heraldo_shared_readers(p_workspace_id uuid) returns table (audience_a uuid, audience_b uuid, shared int)
language sql stable set search_path = '' as $$
  select a.audience_id, b.audience_id, count(*)::int
  from public.heraldo_audience_subscribers a
  join public.heraldo_audience_subscribers b on b.subscriber_id = a.subscriber_id and b.audience_id > a.audience_id
  where a.workspace_id = p_workspace_id group by 1, 2
$$;
select app.offer('public.heraldo_shared_readers(uuid)', 'authenticated');
