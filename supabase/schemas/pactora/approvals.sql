-- Why a contract may not be signed yet, in words for people; null where nothing is missing. Whoever approved another text, value
-- or party has not approved this one.
create or replace function app.pactora_missing_approval(p_contract public.pactora_contracts) returns text
language sql stable security definer set search_path = '' as $$
  select case
    when bool_or(status = 'pending') then 'Not everyone who was asked has approved this contract.'
    when bool_or(status in ('rejected', 'changes_requested')) then 'Somebody who was asked has not approved this contract.'
    when bool_or(status = 'approved') then null
    when app.pactora_setting(p_contract.workspace_id, 'perm.requireApprovalForExecution') <> 'true' then null
    -- Whoever works alone has nobody to ask.
    when exists (select from public.workspace_members where workspace_id = p_contract.workspace_id and role <> 'guest'
      and user_id is distinct from coalesce(auth.uid(), p_contract.created_by)) then 'Nobody has approved this contract yet.' end
  from public.pactora_approvals where contract_id = p_contract.id and revision = p_contract.revision
$$;
