-- The assistant: what it may cost whom, its chats, and what people keep for it.

-- ---------------------------------------------------------------- budgets

-- What each member may spend in a workspace in a month, in US dollars.
create table public.ai_workspace_limits (
  workspace_id uuid primary key references public.workspaces (id) on delete cascade,
  monthly_usd_cap numeric not null default 20 check (monthly_usd_cap between 0 and 1000000),
  hard_block boolean not null default true,
  soft_warn_pct numeric not null default 80 check (soft_warn_pct between 0 and 100),
  updated_by uuid references auth.users (id) on delete set null,
  updated_at timestamptz not null default now()
);
select app.touches('public.ai_workspace_limits');
select app.protect_workspace('public.ai_workspace_limits', 'viewer', 'admin');

-- The budgets that a call counts against, with what is spent and held back of each: the suite's own holds
-- over all workspaces, or everyone could raise theirs by opening another one.
create function app.ai_budgets(p_user_id uuid, p_workspace_id uuid)
returns table (
  scope text, monthly_usd_cap numeric, hard_block boolean, soft_warn_pct numeric,
  total_cost_usd numeric, reserved_cost_usd numeric
)
language sql stable security definer set search_path = '' as $$
  with budget as (
    select case when s.value is null then 'default' else 'suite' end as scope,
      coalesce((s.value ->> 'monthly_usd_cap')::numeric, 20) as cap,
      coalesce((s.value ->> 'hard_block')::boolean, true) as is_hard,
      coalesce((s.value ->> 'soft_warn_pct')::numeric, 80) as warn
    from (values (1)) one left join public.app_settings s on s.key = 'ai'
    union all
    select 'workspace', monthly_usd_cap, hard_block, soft_warn_pct
    from public.ai_workspace_limits where workspace_id = p_workspace_id
  )
  select b.scope, b.cap, b.is_hard, b.warn,
    coalesce((select sum(u.total_cost_usd) from public.ai_usage_monthly u
      where u.user_id = p_user_id and u.month = date_trunc('month', now() at time zone 'UTC')
        and (b.scope <> 'workspace' or u.workspace_id = p_workspace_id)), 0),
    -- One that never came back holds nothing after ten minutes.
    coalesce((select sum(c.reserved_usd) from public.ai_calls c
      where c.user_id = p_user_id and c.status = 'running' and c.created_at > now() - interval '10 minutes'
        and (b.scope <> 'workspace' or c.workspace_id = p_workspace_id)), 0)
  from budget b
$$;

-- The budget that ends first, of the caller alone.
create function app.my_ai_budget(p_user_id uuid, p_workspace_id uuid)
returns table (
  scope text, monthly_usd_cap numeric, hard_block boolean, soft_warn_pct numeric,
  total_cost_usd numeric, reserved_cost_usd numeric
)
language sql stable security definer set search_path = '' as $$
  select b.* from app.ai_budgets(p_user_id, (
    select w from unnest(app.my_workspaces()) w where w = p_workspace_id
  )) b
  where p_user_id = auth.uid()
  order by b.hard_block and b.total_cost_usd >= b.monthly_usd_cap desc, b.monthly_usd_cap - b.total_cost_usd, b.scope desc
  limit 1
$$;

create or replace function public.get_ai_effective_limit(_user_id uuid, _workspace_id uuid default null)
returns table (monthly_usd_cap numeric, hard_block boolean, soft_warn_pct numeric, scope text)
language sql stable security definer set search_path = '' as $$
  select monthly_usd_cap, hard_block, soft_warn_pct, scope from app.my_ai_budget(_user_id, _workspace_id)
$$;

create or replace function public.get_current_month_spend(_user_id uuid, _workspace_id uuid default null)
returns table (total_cost_usd numeric, reserved_cost_usd numeric)
language sql stable security definer set search_path = '' as $$
  select total_cost_usd, reserved_cost_usd from app.my_ai_budget(_user_id, _workspace_id)
$$;

create or replace function public.begin_ai_call(
  p_user_id uuid, p_workspace_id uuid, p_app text, p_model text, p_reserve numeric, p_is_streaming boolean default false
) returns jsonb language plpgsql security definer set search_path = '' as $$
declare
  v_cap numeric;
  v_id uuid;
begin
  -- Calls of one person at the same moment go one after the other, in whichever workspace, or together
  -- they would pass the cap.
  perform pg_advisory_xact_lock(hashtextextended('ai budget ' || p_user_id, 0));
  select min(monthly_usd_cap) into v_cap from app.ai_budgets(p_user_id, p_workspace_id)
  where hard_block and p_reserve > 0 and total_cost_usd + reserved_cost_usd + p_reserve > monthly_usd_cap;
  if v_cap is not null then return jsonb_build_object('cap', v_cap); end if;
  insert into public.ai_calls (user_id, workspace_id, app_key, model, reserved_usd, is_streaming)
  values (p_user_id, p_workspace_id, p_app, p_model, p_reserve, p_is_streaming) returning id into v_id;
  -- Tells open pages that something is held back.
  insert into public.ai_usage_monthly (user_id, workspace_id)
  values (p_user_id, coalesce(p_workspace_id, '00000000-0000-0000-0000-000000000000'))
  on conflict (user_id, workspace_id, month) do update set updated_at = now();
  return jsonb_build_object('id', v_id);
end $$;

-- What each member has spent in a workspace this month, for those who set its limit.
create function public.get_workspace_ai_usage(p_workspace_id uuid)
returns table (user_id uuid, total_cost_usd numeric, calls bigint)
language sql stable security definer set search_path = '' as $$
  select m.user_id,
    coalesce((select u.total_cost_usd from public.ai_usage_monthly u
      where u.user_id = m.user_id and u.workspace_id = m.workspace_id
        and u.month = date_trunc('month', now() at time zone 'UTC')), 0),
    (select count(*) from public.ai_calls c
      where c.user_id = m.user_id and c.workspace_id = m.workspace_id
        and c.created_at >= date_trunc('month', now() at time zone 'UTC') at time zone 'UTC')
  from public.workspace_members m
  where m.workspace_id = p_workspace_id and m.workspace_id = any (app.my_workspaces('admin'))
  order by 2 desc, 1
$$;
select app.offer('public.get_workspace_ai_usage(uuid)', 'authenticated');

-- ---------------------------------------------------------------- chats

-- A chat belongs to the person who leads it: what stands in it may come from pages that others can't read.
create table public.ai_conversations (
  id uuid primary key default gen_random_uuid(),
  user_id uuid not null default auth.uid() references auth.users (id) on delete cascade,
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  page_id uuid references public.pages (id) on delete set null,
  scope text not null default 'page' check (scope in ('page', 'workspace')),
  title text not null default '',
  archived boolean not null default false,
  message_count integer not null default 0,
  last_message_at timestamptz,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);
create index on public.ai_conversations (workspace_id, last_message_at desc nulls last);
create index on public.ai_conversations (user_id);
create index on public.ai_conversations (page_id);
select app.touches('public.ai_conversations');
select app.protect_personal('public.ai_conversations');
-- Whoever has left a workspace, or may no longer read a page, reads nothing that was said about it.
create policy readable on public.ai_conversations as restrictive to authenticated
  using (workspace_id = any ((select app.my_workspaces())::uuid[])
    and (page_id is null or page_id in (select id from public.pages)));
revoke insert, update on public.ai_conversations from authenticated;
grant update (title, archived) on public.ai_conversations to authenticated;

create table public.ai_messages (
  id uuid primary key default gen_random_uuid(),
  conversation_id uuid not null references public.ai_conversations (id) on delete cascade,
  role text not null check (role in ('user', 'assistant')),
  text text not null default '',
  -- An answer in its order: texts, tool calls, and what became of them.
  parts jsonb not null default '[]',
  -- What was sent along, such as the text of a file; pictures by their name alone.
  attachments jsonb not null default '[]',
  is_stopped boolean not null default false,
  -- With which model an answer was written, and what it cost.
  usage jsonb,
  position integer not null,
  created_at timestamptz not null default now(),
  unique (conversation_id, position)
);
select app.lock_table('public.ai_messages');
select app.only_read('public.ai_messages');
create policy of_conversation on public.ai_messages for select to authenticated
  using (conversation_id in (select id from public.ai_conversations));

-- Adds what was asked and answered to the end of a chat. Two windows may do so at the same moment.
create function public.add_ai_messages(p_conversation_id uuid, p_messages jsonb) returns void
language plpgsql security definer set search_path = '' as $$
declare v_count integer;
begin
  select message_count into v_count from public.ai_conversations where id = p_conversation_id for update;
  if not found then return; end if;
  insert into public.ai_messages (id, conversation_id, role, text, parts, attachments, is_stopped, usage, position)
  select (m ->> 'id')::uuid, p_conversation_id, m ->> 'role', m ->> 'text', coalesce(m -> 'parts', '[]'),
    coalesce(m -> 'attachments', '[]'), coalesce((m ->> 'is_stopped')::boolean, false), m -> 'usage', v_count + n
  from jsonb_array_elements(p_messages) with ordinality e (m, n);
  update public.ai_conversations
  set message_count = v_count + jsonb_array_length(p_messages), last_message_at = now() where id = p_conversation_id;
end $$;
select app.offer('public.add_ai_messages(uuid, jsonb)', 'service_role');

-- Notes on an answer what its reader decided about a change that it proposed.
create function public.settle_ai_tool_call(p_message_id uuid, p_tool_use_id text, p_result jsonb) returns void
language plpgsql security definer set search_path = '' as $$
begin
  update public.ai_messages m set parts = m.parts || jsonb_build_array(
    jsonb_build_object('type', 'tool_result', 'toolUseId', p_tool_use_id, 'result', p_result))
  from public.ai_conversations c
  where m.id = p_message_id and c.id = m.conversation_id and c.user_id = auth.uid()
    and m.parts @> jsonb_build_array(jsonb_build_object('type', 'tool_call', 'toolUseId', p_tool_use_id))
    and not m.parts @> jsonb_build_array(jsonb_build_object('type', 'tool_result', 'toolUseId', p_tool_use_id));
end $$;
select app.offer('public.settle_ai_tool_call(uuid, text, jsonb)', 'authenticated');

-- Begins a chat with all that was said in another one, up to a message.
create function public.branch_ai_conversation(p_message_id uuid) returns uuid
language plpgsql security definer set search_path = '' as $$
declare
  v_message public.ai_messages;
  v_id uuid;
begin
  select m.* into v_message from public.ai_messages m join public.ai_conversations c on c.id = m.conversation_id
  where m.id = p_message_id and c.user_id = auth.uid() and c.workspace_id = any (app.my_workspaces());
  if not found then raise exception 'This chat is no longer there.' using errcode = '42501'; end if;
  insert into public.ai_conversations (user_id, workspace_id, page_id, scope, title, message_count, last_message_at)
  select user_id, workspace_id, page_id, scope, title, v_message.position, now()
  from public.ai_conversations where id = v_message.conversation_id returning id into v_id;
  insert into public.ai_messages (conversation_id, role, text, parts, attachments, is_stopped, usage, position, created_at)
  select v_id, role, text, parts, attachments, is_stopped, usage, position, created_at
  from public.ai_messages where conversation_id = v_message.conversation_id and position <= v_message.position;
  return v_id;
end $$;
select app.offer('public.branch_ai_conversation(uuid)', 'authenticated');

-- ---------------------------------------------------------------- chats shared by link

create table public.ai_conversation_links (
  id uuid primary key default gen_random_uuid(),
  conversation_id uuid not null references public.ai_conversations (id) on delete cascade,
  -- The link's secret. It stays readable to the one who may copy the link.
  token text not null unique default replace(gen_random_uuid()::text || gen_random_uuid()::text, '-', ''),
  expires_at timestamptz,
  is_active boolean not null default true,
  created_by uuid default auth.uid() references auth.users (id) on delete set null,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);
create unique index one_link_per_chat on public.ai_conversation_links (conversation_id) where is_active;
create index on public.ai_conversation_links (conversation_id);
select app.touches('public.ai_conversation_links');
select app.lock_table('public.ai_conversation_links');
-- What a chat says may come from pages, which only their editors show to people outside.
create policy own on public.ai_conversation_links to authenticated
  using (conversation_id in (select id from public.ai_conversations
    where workspace_id = any ((select app.my_workspaces('editor'))::uuid[])))
  with check (conversation_id in (select id from public.ai_conversations
    where workspace_id = any ((select app.my_workspaces('editor'))::uuid[])));
select app.open_outside('public.ai_conversation_links', 'chat');

-- Who has read a shared chat on which day, by a digest that tells nobody's address.
create table public.ai_link_views (
  link_id uuid not null references public.ai_conversation_links (id) on delete cascade,
  day date not null default (now() at time zone 'UTC')::date,
  viewer text not null,
  views integer not null default 1,
  last_at timestamptz not null default now(),
  primary key (link_id, day, viewer)
);
select app.lock_table('public.ai_link_views');
select app.only_read('public.ai_link_views');
create policy own on public.ai_link_views for select to authenticated
  using (link_id in (select id from public.ai_conversation_links));

-- A shared chat for a visitor, who is counted. Nothing once its owner may no longer read it themselves, or
-- show it to others.
create function public.read_shared_chat(p_link_id uuid, p_viewer text) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare v_chat public.ai_conversations;
begin
  select c.* into v_chat from public.ai_conversation_links l
  join public.ai_conversations c on c.id = l.conversation_id
  join public.workspace_members m on m.workspace_id = c.workspace_id and m.user_id = c.user_id
  left join public.pages p on p.id = c.page_id
  where l.id = p_link_id and app.role_rank(m.role) >= app.role_rank('editor')
    and (p.private_to is null or p.private_to = c.user_id) and p.deleted_at is null;
  if not found then return null; end if;
  insert into public.ai_link_views as v (link_id, viewer) values (p_link_id, p_viewer)
  on conflict (link_id, day, viewer) do update set views = v.views + 1, last_at = now();
  return jsonb_build_object('title', v_chat.title, 'messages', (
    select coalesce(jsonb_agg(jsonb_build_object('id', m.id, 'role', m.role, 'text', m.text) order by m.position), '[]')
    from public.ai_messages m where m.conversation_id = v_chat.id and m.text <> ''
  ));
end $$;
select app.offer('public.read_shared_chat(uuid, text)', 'service_role');

create function public.get_chat_share_figures(p_link_id uuid) returns jsonb
language sql stable set search_path = '' as $$
  select jsonb_build_object(
    'daily', coalesce((select jsonb_object_agg(day, views) from (
      select day, sum(views) as views from public.ai_link_views
      where link_id = p_link_id and day > (now() at time zone 'UTC')::date - 30 group by day) d), '{}'),
    'totalViews', coalesce(sum(views), 0),
    'uniqueViewers', count(distinct viewer) filter (where last_at > now() - interval '24 hours'),
    'lastViewedAt', max(last_at))
  from public.ai_link_views where link_id = p_link_id
$$;
select app.offer('public.get_chat_share_figures(uuid)', 'authenticated');

-- ---------------------------------------------------------------- personas and saved prompts

create table public.jotwell_ai_personas (
  id uuid primary key default gen_random_uuid(),
  user_id uuid not null default auth.uid() references auth.users (id) on delete cascade,
  workspace_id uuid references public.workspaces (id) on delete cascade,
  scope text not null default 'personal' check (scope in ('personal', 'workspace')),
  name text not null check (trim(name) <> ''),
  description text not null default '',
  system_prompt text not null default '' check (length(system_prompt) <= 20000),
  default_model text,
  icon text,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now(),
  check (scope = 'workspace' or workspace_id is null)
);
create index on public.jotwell_ai_personas (user_id);
create index on public.jotwell_ai_personas (workspace_id);
select app.touches('public.jotwell_ai_personas');

create table public.ai_saved_prompts (
  id uuid primary key default gen_random_uuid(),
  user_id uuid not null default auth.uid() references auth.users (id) on delete cascade,
  workspace_id uuid references public.workspaces (id) on delete cascade,
  title text not null check (trim(title) <> ''),
  body text not null check (trim(body) <> ''),
  shared boolean not null default false,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now(),
  check (not shared or workspace_id is not null)
);
create index on public.ai_saved_prompts (user_id);
create index on public.ai_saved_prompts (workspace_id);
select app.touches('public.ai_saved_prompts');

do $$
declare
  v_table regclass;
  v_is_shared text;
begin
  for v_table, v_is_shared in values
    ('public.jotwell_ai_personas'::regclass, 'scope = ''workspace'''), ('public.ai_saved_prompts', 'shared')
  loop
    perform app.protect_personal(v_table);
    execute format('create policy shared on %s for select to authenticated
      using (%s and workspace_id = any ((select app.my_workspaces())::uuid[]))', v_table, v_is_shared);
    -- Nobody writes into a workspace that is not theirs.
    execute format('create policy add_in_workspace on %s as restrictive for insert to authenticated
      with check (workspace_id is null or workspace_id = any ((select app.my_workspaces())::uuid[]))', v_table);
    execute format('create policy change_in_workspace on %s as restrictive for update to authenticated
      using (true) with check (workspace_id is null or workspace_id = any ((select app.my_workspaces())::uuid[]))', v_table);
  end loop;
end $$;
