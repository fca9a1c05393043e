-- After it: what it really cost takes the place of what was held back.
create or replace function public.end_ai_call(p_id uuid, p_outcome jsonb) returns void
language plpgsql security definer set search_path = '' as $$
declare v_call public.ai_calls;
begin
  update public.ai_calls set
    status = p_outcome ->> 'status', input_tokens = (p_outcome ->> 'input_tokens')::integer,
    output_tokens = (p_outcome ->> 'output_tokens')::integer, http_status = (p_outcome ->> 'http_status')::integer,
    error_message = p_outcome ->> 'error_message', cost_usd = coalesce((p_outcome ->> 'cost_usd')::numeric, 0),
    latency_ms = extract(epoch from clock_timestamp() - created_at) * 1000
  where id = p_id and status = 'running' returning * into v_call;
  if v_call.id is null or v_call.user_id is null then return; end if;
  insert into public.ai_usage_monthly as u (user_id, workspace_id, month, total_cost_usd)
  values (v_call.user_id, coalesce(v_call.workspace_id, '00000000-0000-0000-0000-000000000000'),
    date_trunc('month', v_call.created_at at time zone 'UTC'), v_call.cost_usd)
  on conflict (user_id, workspace_id, month) do update
    set total_cost_usd = u.total_cost_usd + excluded.total_cost_usd, updated_at = now();
end $$;
select app.offer('public.end_ai_call(uuid,jsonb)', 'service_role');

-- The budget that ends first, of the caller alone.
create or replace function app.my_ai_budget(p_user_id uuid, p_workspace_id uuid)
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
select app.offer('public.get_ai_effective_limit(uuid,uuid)', 'authenticated');

create or replace function public.get_current_month_spend(_user_id uuid, _workspace_id uuid default null)
returns table (total_cost_usd numeric, reserved_cost_usd numeric)
language sql stable security definer set search_path = '' as $$
  select total_cost_usd, reserved_cost_usd from app.my_ai_budget(_user_id, _workspace_id)
$$;
select app.offer('public.get_current_month_spend(uuid,uuid)', 'authenticated');

create or replace function public.begin_ai_call(
  p_user_id uuid, p_workspace_id uuid, p_app text, p_model text, p_reserve numeric, p_is_streaming boolean default false
) returns jsonb language plpgsql security definer set search_path = '' as $$
declare
  v_short jsonb;
  v_id uuid;
begin
  -- Calls of one person at the same moment go one after the other, in whichever workspace, or together
  -- they would pass the cap.
  perform pg_advisory_xact_lock(hashtextextended('ai budget ' || p_user_id, 0));
  select jsonb_build_object('cap', monthly_usd_cap, 'is_spent', total_cost_usd >= monthly_usd_cap,
    'free', greatest(monthly_usd_cap - total_cost_usd - reserved_cost_usd, 0))
  into v_short from app.ai_budgets(p_user_id, p_workspace_id)
  where hard_block and p_reserve > 0 and total_cost_usd + reserved_cost_usd + p_reserve > monthly_usd_cap
  order by monthly_usd_cap limit 1;
  if v_short is not null then return v_short; end if;
  insert into public.ai_calls (user_id, workspace_id, app_key, model, reserved_usd, is_streaming)
  values (p_user_id, p_workspace_id, p_app, p_model, p_reserve, p_is_streaming) returning id into v_id;
  -- Tells open pages that something is held back.
  insert into public.ai_usage_monthly (user_id, workspace_id)
  values (p_user_id, coalesce(p_workspace_id, '00000000-0000-0000-0000-000000000000'))
  on conflict (user_id, workspace_id, month) do update set updated_at = now();
  return jsonb_build_object('id', v_id);
end $$;
select app.offer('public.begin_ai_call(uuid,uuid,text,text,numeric,boolean)', 'service_role');

-- What each member has spent in a workspace this month, for those who set its limit.
create or replace function public.get_workspace_ai_usage(p_workspace_id uuid)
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

-- Notes on an answer what its reader decided about a change that it proposed.
create or replace function public.settle_ai_tool_call(p_message_id uuid, p_tool_use_id text, p_result jsonb) returns void
language plpgsql security definer set search_path = '' as $$
begin
  update public.ai_messages m set parts = m.parts || jsonb_build_array(
    jsonb_build_object('type', 'tool_result', 'toolUseId', p_tool_use_id, 'result', p_result))
  from public.ai_conversations c
  where m.id = p_message_id and c.id = m.conversation_id and c.user_id = auth.uid()
    and m.parts @> jsonb_build_array(jsonb_build_object('type', 'tool_call', 'toolUseId', p_tool_use_id))
    and not m.parts @> jsonb_build_array(jsonb_build_object('type', 'tool_result', 'toolUseId', p_tool_use_id));
end $$;
select app.offer('public.settle_ai_tool_call(uuid,text,jsonb)', 'authenticated');

-- Begins a chat with all that was said in another one, up to a message.
create or replace function public.branch_ai_conversation(p_message_id uuid) returns uuid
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

-- Adds what was asked and answered to the end of a chat. Two windows may do so at the same moment. A question
-- that is asked again after its answer broke off keeps its ids, and takes the place of what had come.
create or replace function public.add_ai_messages(p_conversation_id uuid, p_messages jsonb) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_ids uuid[] := array(select (m ->> 'id')::uuid from jsonb_array_elements(p_messages) m);
  v_last integer;
begin
  perform from public.ai_conversations where id = p_conversation_id for update;
  if not found then return; end if;
  -- The first try may notice only now that nobody listens any more.
  if exists (select from public.ai_messages
    where conversation_id = p_conversation_id and id = any (v_ids) and role = 'assistant' and not is_stopped)
  then return; end if;
  delete from public.ai_messages where conversation_id = p_conversation_id and id = any (v_ids);
  select coalesce(max(position), 0) into v_last from public.ai_messages where conversation_id = p_conversation_id;
  insert into public.ai_messages (id, conversation_id, role, text, parts, attachments, is_stopped, usage, position)
  select (m ->> 'id')::uuid, p_conversation_id, m ->> 'role', m ->> 'text', coalesce(m -> 'parts', '[]'),
    coalesce(m -> 'attachments', '[]'), coalesce((m ->> 'is_stopped')::boolean, false), m -> 'usage', v_last + n
  from jsonb_array_elements(p_messages) with ordinality e (m, n);
  update public.ai_conversations set last_message_at = now(),
    message_count = (select count(*) from public.ai_messages where conversation_id = p_conversation_id)
  where id = p_conversation_id;
end $$;
select app.offer('public.add_ai_messages(uuid,jsonb)', 'service_role');
